import { learningFrom, readLessons } from "../main/services/assistant/reading/lessons";
import { plainText } from "../main/services/assistant/reading/words";
import { type Benchmark, milliseconds } from "./measure";

/** How well the right text is found for questions that nothing was learnt from: every tenth example is left out. */
export const assistant: Benchmark = {
  name: "Testi trovati, imparando dagli altri nove decimi degli esempi",
  async run() {
    const { lessons, ...others } = await readLessons({ resourcesDir: "resources" });
    const start = performance.now();
    const steps = learningFrom({ ...others, lessons: lessons.filter((_, place) => place % 10 > 0) });
    let step = steps.next();
    while (!step.done) step = steps.next();
    const { textsFor } = step.value;
    const learnt = performance.now() - start;
    const left = lessons.filter(({ about }, place) => place % 10 === 0 && about.includes("/"));
    const right = left.filter(({ about, question }) => textsFor(plainText(question))[0]?.label === about).length;
    return [
      { label: "per imparare", value: milliseconds(learnt) },
      { label: "sezione", value: `${right} su ${left.length}` },
    ];
  },
};

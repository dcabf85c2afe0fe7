import { languageOf, lessonsOf } from "../main/services/assistant/reading/lessons";
import { type Benchmark, milliseconds } from "./measure";

/** How well the right text is found for questions that nothing was learnt from: every tenth example is left out. */
export const assistant: Benchmark = {
  name: "Testi trovati, imparando dagli altri nove decimi degli esempi",
  async run() {
    const installation = { resourcesDir: "resources" };
    const lessons = await lessonsOf(installation);
    const start = performance.now();
    const rest = lessons.filter((_, place) => place % 10 > 0);
    const { textsFor } = await languageOf(installation, rest);
    const learnt = performance.now() - start;
    const left = lessons.filter(({ label }, place) => place % 10 === 0 && label.includes("/"));
    const right = left.filter(({ label, text }) => textsFor(text)[0]?.label === label).length;
    return [
      { label: "per imparare", value: milliseconds(learnt) },
      { label: "sezione", value: `${right} su ${left.length}` },
    ];
  },
};

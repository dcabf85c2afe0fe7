import { type Lesson, learningFrom, markedExample, readLessons } from "../main/services/assistant/reading/lessons";
import { type Benchmark, type Figure, milliseconds } from "./measure";

const installation = { resourcesDir: "resources" };

/** How well questions are read that nothing was learnt from: every tenth example is left out. */
export const assistant: Benchmark = {
  name: "Domande capite, imparando dagli altri nove decimi degli esempi",
  async run() {
    const { words, lessons } = await readLessons(installation);
    const start = performance.now();
    const steps = learningFrom(
      words,
      lessons.filter((_, place) => place % 10 > 0),
    );
    let step = steps.next();
    while (!step.done) step = steps.next();
    const language = step.value;
    const learnt = performance.now() - start;

    const left = lessons.filter((_, place) => place % 10 === 0);
    const guesses = new Map(left.map((lesson) => [lesson, language.guess(markedExample(lesson.question))]));
    const share = (label: string, those: Lesson[], isRight: (lesson: Lesson) => boolean): Figure => {
      const right = those.filter(isRight).length;
      return { label, value: `${right} su ${those.length}` };
    };
    return [
      { label: "per imparare", value: milliseconds(learnt) },
      share("dati o testi", left, (lesson) => guesses.get(lesson)!.isOfData > 0.5 === lesson.isOfData),
      share(
        "argomento, tra i dati",
        left.filter(({ isOfData }) => isOfData),
        (lesson) => guesses.get(lesson)!.subjects[0]!.label === lesson.about,
      ),
      share(
        "sezione, tra i testi",
        left.filter(({ isOfData }) => !isOfData),
        (lesson) => guesses.get(lesson)!.sections[0]!.label === lesson.about,
      ),
    ];
  },
};

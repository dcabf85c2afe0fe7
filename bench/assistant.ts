/*
 * Times the loading of the language data, then the reading of three questions with what was
 * loaded. No archive is used. Loading is timed once, and the figure per question is the mean of
 * the three, so the first reading weighs on it.
 */
import { loadLanguage } from "../main/services/assistant/reading/language";
import { understand } from "../main/services/assistant/reading/understand";
import type { Company } from "../shared/contracts";
import { type Benchmark, milliseconds } from "./measure";

/** How long a question takes to be read, once what was learnt is loaded. */
export const assistant: Benchmark = {
  name: "Leggere una domanda",
  async run() {
    const start = performance.now();
    const language = await loadLanguage({ resourcesDir: "resources" });
    const loaded = performance.now();
    const companies = [{ id: "own", ragioneSociale: "Officina Ferri" } as Company];
    // One company and no parties or documents, so looking up names costs next to nothing here.
    const known = { companies, partiesOf: () => [], documentsCalled: () => [] };
    const questions = ["quanto mi devono i clienti?", "e da quando?", "posso chiedere gli interessi?"];
    for (const question of questions) understand(question, [], known, language);
    return [
      { label: "per caricare", value: milliseconds(loaded - start) },
      { label: "per domanda", value: milliseconds((performance.now() - loaded) / questions.length) },
    ];
  },
};

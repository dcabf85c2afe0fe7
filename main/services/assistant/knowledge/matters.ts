import { fiscalTopics } from "../specialist/fiscal-topics";
import { anyOf, normalizeQuestion } from "../text";
import { moduleKeywords } from "./modules";
import { fiscalKnowledgeBase } from "./sources";

/** Colours of a traffic light, which are names as well. */
const colours = ["rosso", "giallo"];

/** "quietanza" and "quietanze" alike. */
function inAnyNumber(phrase: string): string {
  return normalizeQuestion(phrase).replace(/(\w{4})[aeio]\b/g, "$1[aeio]");
}

/** Whatever the modules, the sources and the fiscal topics know by name is in the assistant's field. */
export const knownMatters = new RegExp(
  [
    anyOf(
      ...new Set(
        [...Object.values(moduleKeywords).flat(), ...fiscalKnowledgeBase.flatMap(({ tags }) => tags)]
          .filter((phrase) => !colours.includes(phrase))
          .map(inAnyNumber),
      ),
    ),
    ...fiscalTopics.map(({ names }) => names),
  ]
    .map(({ source }) => source)
    .join("|"),
);

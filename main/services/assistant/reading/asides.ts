import type { Language } from "./lessons";
import { phrasesIn } from "./lexicon";
import { isNameWord, type KnownNames } from "./names";
import { readTime } from "./times";
import { plainText } from "./words";

// What is said beside a question: a word that no list knows must not stop it, unless it is what is asked for.

/** Say nothing in a clause of their own: "non ci credo", "devo sentirli". */
const small = /^(?:-|to-me|me|them|not|if|owe)$/;
/** Who says of what he asks needs nothing else: "sto facendo i conti: quanto ho speso di luce?" */
const ofWhat = /^(?:matter|tax|invoice|bank|paper|result|suppliers|clients)$/;
/** After these stands a noun: "la farina, quanto costa?" */
const beforeNoun = /^(?:il|lo|la|l|i|gli|le|di|d|del|dell[ao]?|dei|degli|delle|per|quant[oaie]|un[ao]?)$/;
/** "Passami la mail", "mi direbbe", "potrei conoscere": what asks for the answer. */
const request =
  /^(?:(?:poi|ora|adesso|allora|intanto) )?(?:(?:[mc]i )\p{L}+[aei]|\p{L}{2,}[aeim]mi|(?:vorrei|volevo|potrei|posso) \p{L}+(?:[ae]re|ire)) (?:fuori |giù |su )?(?!un[ao]? )(?=\p{L})/iu;
const question = "(?:(?:a|da|di|con|per|in|su|entro|fino a) )?(?:quant|qual|chi|quando|come|cos|dove|perch)";
/** "Le dispiace dirmi quanto", "potrebbe verificare se", "grossomodo quanto", but not "il cavallo quanto mi costa?" */
const introduction = new RegExp(
  `^(?!(?:il|lo|la|l'|i|gli|le(?! (?:di)?spiace)|un[ao']?) )[^,:]*?(?: (?:se|che) (?=\\p{L}+ )| (?=${question}))`,
  "iu",
);
const isTelling = /(?<!\p{L})(?:(?:[mctv]i|le) \p{L}+|\p{L}+(?:[mc]i|rebbe|resti|[aei]re)|sai?)(?!\p{L})/iu;
/** How something is told, never what: "onestamente", "sommando". */
const manner = /^\w{3,}(?:mente|[ae]ndo(?:l[oaie]|mi|ci|ne)?)$/;
/** "Che gli scrivo", "che devo chiamarli", "così lo avviso" */
const reason =
  /[\s,]+(?:che|cos[iì]|perch[eé]) (?:poi |ora |adesso |domani |dopo )*(?:(?:mi|ci|gli|le|l[oai]|gliel[oaie]|me l[oaie]) \p{L}+(?:(?<![ao]n)o|iamo)|(?:dev|vogli|poss|dobbiam|st|vad)o \p{L}+(?:r(?:l[oaie]|gli|mi|ci)|re|ndo))(?!\p{L})[^?]*/iu;

/** "Oddio. Passiamo a Zanella: mi direbbe quanto mi deve, che gli scrivo?" asks how much Zanella owes. */
export function withoutAsides(asked: string, { lexicon }: Language, known: KnownNames): string {
  const wordsOf = (clause: string) => plainText(clause).split(" ");
  const meaningsIn = (clause: string) =>
    phrasesIn(wordsOf(clause), lexicon).filter(({ meanings }) => !small.test(meanings[0]!)).length;
  const isName = (word: string) => isNameWord(word, known);
  const isUnknown = (word: string) =>
    word.length > 2 && !/\d/.test(word) && phrasesIn([word], lexicon).length === 0 && !isName(word);

  const hasNoun = (words: string[]) =>
    words.some((word, place) => isUnknown(word) && beforeNoun.test(words[place - 1] ?? ""));

  /** Whom it is about stays: "passiamo a Zanella:" */
  const trimmed = (clause: string, isFirst: boolean, isSpecific: boolean) => {
    const words = wordsOf(clause);
    // "Siringhe, quanto ho speso?"
    const isThing = !isSpecific && (hasNoun(words) || (isFirst && words.length === 1 && clause.endsWith(",")));
    const isMeant = !isSpecific && meaningsIn(clause) > 0;
    const isAsked = new RegExp(`^(?:${question}|(?:a|di|con|da|per) che )`, "i").test(clause);
    const isKept = isThing || isMeant || isAsked || /\d|\bse\b/i.test(clause) || readTime(words.join(" "), "last").time;
    return isKept || !words.some(isUnknown) ? clause : words.filter(isName).join(" ");
  };

  /** "Mi direbbe onestamente quanto ho speso?" */
  const bare = (clause: string, isSpecific: boolean) =>
    clause
      .replace(introduction, (said) => (meaningsIn(said) === 0 && (isSpecific || isTelling.test(said)) ? "" : said))
      .replace(request, (said) => (meaningsIn(said.replace(/^(?:potrei|posso) /i, "")) === 0 ? "" : said))
      .replace(/(?<!(?:il|lo|la|i|gli|le|un|di|del|per) )(?<!\p{L})\p{L}{6,}/gu, (word) =>
        manner.test(plainText(word)) && isUnknown(plainText(word)) ? "" : word,
      );

  const [why = ""] = reason.exec(asked) ?? [];
  const rest = why && meaningsIn(why) === 0 ? asked.replace(why, "") : asked;
  const clauses = rest.split(/(?<=[.,:;!…]) +(?=\p{L})/u);
  const counts = clauses.map(meaningsIn);
  const asking = counts.lastIndexOf(Math.max(...counts));
  const words = wordsOf(clauses[asking]!);
  const isSpecific =
    words.some(isName) || phrasesIn(words, lexicon).some(({ meanings }) => meanings.some((one) => ofWhat.test(one)));
  return clauses
    .map((clause, place) => (place === asking ? bare(clause, isSpecific) : trimmed(clause, place === 0, isSpecific)))
    .join(" ");
}

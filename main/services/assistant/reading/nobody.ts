import { isNamePlace } from "./names";
import { marks, meaningOf } from "./words";

// What stands where a name stands, and is nobody's.

/** After these the one stands whom it is about. */
const strongPlace =
  /^(fatturato|incassato|pagato|venduto|deve|devo|devono|dobbiamo|cliente|fornitore|ditta|societa|signor|signora|condominio|spes[ae]|cost[oi]|acquisti|vendite|incassi|pagamenti|bollett[ae])$/;
const ofDealing =
  /\b(dev[eo]|devono|fattur\w*|incassat\w*|pagat\w*|saldat\w*|pago|compr\w+|vendut\w+|spes[oa]|spend\w+|acquist\w+|clienti?|fornitor\w+|bollett\w+|cost\w+|incass\w+|va(?:nno)? via)\b/;

/** Numbers, adverbs, verbs: "quanto ho fatturato finora", "il fatturato e cresciuto". */
const isNoName =
  /^\d|[ai](?:me|ce)(?:l[aoei]|ne)$|^(?:second[oa]|terz[oa]|co[il]|qu[ia]|st[oa]|stanno|avanti|cosi|stiamo|cento|var|variazione)$|(?:mente|(?:\w{2}[aei]|\bd[ai]|\bfa)r(?:lo|la|li|le|gli|mi|ci)|[aei]re|ando|endo)$|^(?:glie\w+|puntual\w+|peggior\w|miglior\w|differenza|abbastanza|troppo|molto|tanto|poco|meglio|peggio|lui|lei|suo|sua|suoi|sue|due|insieme|quindi|allora|dunque|insomma|cioe|invece|sotto|sopra|oltre|circa|verso|meno|fuori|dentro|finora|adesso|sempre|ancora|oggi|prima|dopo|quasi|circa|totale|giorn\w|mes[ei]|ann[oi]|settiman\w|trimestr\w|meta|parte|tutt[oaie]|stess[oaie]|parecchi\w?|divers\w|cui|vero|mi[ao]|miei|mie|nostr\w|loro|noi|voi|altr[aeio]|ciascun\w?|ognun\w|singol\w|interscambio|dettagli\w*|(?:d|n|s)?(?:ell|all|ull)[aoei]?|quell[aoei]?|elettronic\w+|entro|fino|gente|persone|almeno|\w{3,}ono|\w{2,}iamo)$/;

/** "Diviso", "messo", "scoperte": how something is, and nobody unless a name must stand there. */
const participle =
  /(?:[aiu]t|(?:mes|divi|pre|spe|per|chiu|clu|cor|deci|mor|aper|coper|scrit|fat|det|let|rot|corret|diret|vis|chies|rimas|pos|tol|col|vol|scel|giun|tin|vin)[st])[oaie]$/;
const ofNamesOnly = /^(?:a|ad|di|da|con|deve|devo|devono|dobbiamo|signora?)$/;

const toSomebody = /^(?:dal|dall[aoe]?|dai|dagli|al|all[aoe]?|ai|agli)$/;

const ofSomebody = /^x(?:cliente|fornitore|azienda)$/;

/** "Quanto mi deve il comune?" */
const isOwingPlace = /\bquanto (?:mi|ci) deve(?: ancora)? (?:il|la|lo|l)$/;
const anyCustomer = /^(?:client|ditt|aziend|societa|stato|erario|fisco)/;

/** Words that so many questions use name nobody. */
const often = 5;

/** "Quanto legno ho comprato?" */
const thingBought =
  /\bquant[oaie] (?!volte|cose|roba|euro)([a-z]{4,}) (?:ho|abbiamo|ha) (?:\w+ )?(?:comprat|acquistat|ordinat|pres|vendut)[oaie]\b/;

/** "Quanto mi vanno via i sacchetti?" */
const thingSpentOn = /\bva(?:nno)? via (?:(?:di|in|per|i|gli|le|il|la|lo|l) )?(?!x|ogni|media|circa)([a-z]{4,})\b/;

/** What stands where a name stands and is no word that such questions use. */
export function unknownIn(
  words: readonly string[],
  usual: ReadonlySet<string> | ReadonlyMap<string, number>,
  capitals: ReadonlySet<string>,
  vocabulary: ReadonlyMap<string, number>,
): string[] {
  const isOfDealing = ofDealing.test(words.join(" "));
  const isUsual = (word: string) => usual.has(word) || usual.has(meaningOf(word) ?? "");
  const isSaid = (word: string) => word.length < 3 || marks.test(word) || isUsual(word) || isNoName.test(word);
  const isPlace = (place: number) =>
    strongPlace.test(words[place - 1] ?? "") || (isNamePlace(words, place) && (isOfDealing || words.length <= 3));
  const bought = thingBought.exec(words.join(" "))?.[1] ?? thingSpentOn.exec(words.join(" "))?.[1];
  return words.filter((word, place) => {
    const previous = words[place - 1] ?? "";
    if (word === bought) return !meaningOf(word)?.startsWith("=") && !isNoName.test(word);
    // "Il signor Bianchi", "la ditta Alfa"
    if (/^(?:il|la|lo|l|d?al|d?all[ao]?|del|dell[ao]?)$/.test(previous) && ofSomebody.test(words[place + 1] ?? ""))
      return false;
    // Whoever is owed something is somebody: "ai cinesi", "all'elettricista".
    if (isOfDealing && toSomebody.test(previous) && word.length > 4 && !marks.test(word) && !isNoName.test(word))
      return !usual.has(word);
    if (isOwingPlace.test(words.slice(0, place).join(" ")) && !words.some((one) => marks.test(one)))
      return !isNoName.test(word) && !anyCustomer.test(word);
    // "Quanto devo a mia moglie?"
    if (/^mi[ao]$/.test(previous) && isOfDealing && isPlace(place) && !isUsual(word))
      return !meaningOf(word)?.startsWith("=");
    if (isSaid(word) || (vocabulary.get(word) ?? 0) > often) return false;
    if (capitals.has(word)) return true;
    // What has a meaning of its own is nobody's name.
    if (meaningOf(word)?.startsWith("=")) return false;
    // "Quanto mi deve studio ferretti"
    const isSecond = isOfDealing && !isSaid(previous) && isPlace(place - 1);
    // "La commessa" is somebody.
    const isNoun = /^(?:il|la|lo|l|i|gli|mi[ao])$/.test(previous);
    if (participle.test(word) && !isSecond && !isNoun && !ofNamesOnly.test(previous)) return false;
    return isSecond || isPlace(place);
  });
}

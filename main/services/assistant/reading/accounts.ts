import type { LedgerAccount } from "../../../../shared/contracts";
import { remembered } from "../../../../shared/remember";
import { plainText } from "./words";

/** What people call the things that they pay for, and what their account is called. */
const everydayNames: Record<string, string> = {
  luce: "energia",
  corrente: "energia",
  elettricita: "energia",
  gas: "energia",
  bolletta: "energia",
  bollette: "energia",
  benzina: "carburante",
  benzinaio: "carburante",
  distributore: "carburante",
  gasolio: "carburante",
  diesel: "carburante",
  nafta: "carburante",
  telecom: "telefonia",
  telefono: "telefonia",
  telefonino: "telefonia",
  cellulare: "telefonia",
  fibra: "telefonia",
  affitto: "affitti",
  locazione: "affitti",
  avvocato: "legali",
  assicurazione: "assicurazioni",
  programmi: "software",
  auto: "carburante",
  macchina: "carburante",
  trasferte: "viaggi",
  ristorante: "rappresentanza",
  ristoranti: "rappresentanza",
  noleggio: "noleggi",
  merce: "merci",
  materiale: "merci",
  materiali: "merci",
  consulenza: "consulenze",
};

/** Words in the names of accounts that say nothing of one. */
const general =
  /^(cost|ricav|vendit|acquist|spes|altr|general|oneri|client|fornitor|deducibil|verificar|impost|tass|tribut|contribut|gestion|servizi|prestazion|attiv|passiv|sopravvenienz|abbuon|diversi|commercialist|ammortament|previdenzial|addebitat|licenz|sociali|dipendent|prim|material|tras|elettric)/;

const accountsByWord = remembered((accounts: readonly LedgerAccount[]) => {
  const index = new Map<string, LedgerAccount[]>();
  for (const account of accounts) {
    if (account.nature !== "costo" && account.nature !== "ricavo") continue;
    for (const word of plainText(account.description).split(" ")) {
      if (word.length < 4 || general.test(word)) continue;
      const stem = word.replace(/[aeio]$/, "");
      index.set(stem, [...(index.get(stem) ?? []), account]);
    }
  }
  return index;
});

/** "Telefoniche" is said of "telefonia". */
function accountsCalled(word: string, accounts: readonly LedgerAccount[]): readonly LedgerAccount[] {
  const index = accountsByWord(accounts);
  const named = index.get((everydayNames[word] ?? word).replace(/[aeio]$/, ""));
  if (named || !/(?:ic|ar|al)(?:[aeio]|he)$/.test(word)) return named ?? [];
  return [...index].flatMap(([stem, those]) => (stem.length > 4 && word.startsWith(stem) ? those : []));
}

/** Whether a word is what some account is called. */
export function isAccountWord(word: string, accounts: readonly LedgerAccount[]): boolean {
  return accountsCalled(word, accounts).length > 0;
}

/** What is spent on him is his account's; what he wants isn't. */
const isSpending = /\b(spes|spend|cost|pag)/;

/** "Quanto mi costa la banca?", not what is spent from there. */
const ofBank =
  /\b(?:cost|spes|spend|commission|canon)\w*(?: (?:di|la|per|della|il|del|con|tenere|conto))* (?:banca|conto corrente)\b/;

/** "Quanto pago di capannone?" is its rent. */
const ofPremises = /\b(?:di|del|dello|per|il|lo|per il) (?:magazzino|capannone|locale|laboratorio)\b/;
const ofPremisesTax = /\b(?:tari|imu|tass\w+|rifiuti|merc\w+|rimanenz\w+|scort\w+)\b/;

/** Costs and revenues by the code of their account or by what they are for. */
export function findAccounts(words: readonly string[], accounts: readonly LedgerAccount[]): LedgerAccount[] {
  const byCode = accounts.filter(({ code }) => words.includes(code));
  // "Il conto corrente" is no electricity.
  const isKind = (word: string, place: number) => word !== "corrente" || words[place - 1] !== "conto";
  if (byCode.length > 0) return byCode;
  if (words.includes("commercialista") && isSpending.test(words.join(" "))) {
    return accounts.filter(({ description, nature }) => nature === "costo" && /commercialist/i.test(description));
  }
  if (ofBank.test(words.join(" "))) {
    return accounts.filter(({ description, nature }) => nature === "costo" && /\bbancari/i.test(description));
  }
  // "La bolletta del telefono" is none of energy, "affitto e bollette" are both.
  const isBeside = /\be (?:le )?bollett|\bbollett\w+ e\b/.test(words.join(" "));
  const named = words
    .filter((word, place) => isKind(word, place) && (isBeside || !/^bollett/.test(word)))
    .flatMap((word) => accountsCalled(word, accounts));
  if (named.length > 0) return [...new Set(named)];
  const said = words.join(" ");
  if (isSpending.test(said) && ofPremises.test(said) && !ofPremisesTax.test(said))
    return [...accountsCalled("affitto", accounts)];
  // Of the bills one is the telephone's.
  const isOfAnybody = !words.includes("xfornitore");
  const bills = words.includes("bollette") && isOfAnybody ? ["bollette", "telefono"] : words.filter(isKind);
  return [...new Set(bills.flatMap((word) => accountsCalled(word, accounts)))];
}

/*
 * Checks how a question in Italian is taken apart into period, conditions, names and topic, and
 * how a follow-up inherits from the questions before it. The first tests give the plain text of a
 * question to the readers of time and conditions; the later ones go through the shared `read`
 * helper, with lists of names where these matter. Each test starts on the same day, because nearly
 * every period without a year is worked out from it.
 */
import { beforeEach, expect, test } from "vitest";
import { readConditions } from "../../../main/services/assistant/reading/conditions";
import { readTime } from "../../../main/services/assistant/reading/times";
import { plainText } from "../../../main/services/assistant/reading/words";
import { read } from "../../support/assistant";
import { firmOn } from "../../support/firm";

// Set anew before each test, since one of them moves the date to January 2027 and would otherwise
// shift the periods of those that follow.
beforeEach(() => {
  firmOn("2026-11-20");
});

// Read with "last", a month without a year is the latest one that has begun: in November, October
// is that of 2026 and December that of 2025. The running quarter counts as well. Ranges that fill
// a known period take its name, so 1 July to 30 September is the third quarter. "Dopo il 10"
// starts on the 11th. In the last two cases "a oggi" and "22 per cent" give no period at all.
test.each([
  ["ottobre", "ottobre 2026"],
  ["ricavi di dicembre", "dicembre 2025"],
  ["IVA quarto trimestre", "4° trimestre 2026"],
  ["costi del mese scorso", "ottobre 2026"],
  ["da novembre a gennaio", "da novembre 2025 a gennaio 2026"],
  ["dal 1 al 15 novembre", "dal 01/11/2026 al 15/11/2026"],
  ["dal primo luglio al 30 settembre", "3° trimestre 2026"],
  ["quanto ho venduto fino ad agosto", "da gennaio ad agosto 2026"],
  ["nel 2025 a marzo e ad aprile", "marzo 2025 e aprile 2025"],
  ["da marzo a oggi", "dal 01/03/2026 a oggi"],
  ["dalla vigilia in poi", "dal 24/12/2025 a oggi"],
  ["chi ha pagato dopo il 10 novembre", "dal 11/11/2026 a oggi"],
  ["2025 e 2026", "2025 e 2026"],
  ["gennaio, marzo e aprile", "gennaio 2026, marzo 2026 e aprile 2026"],
  ["novembre dell'anno scorso", "novembre 2025"],
  ["l'anno scorso a novembre", "novembre 2025"],
  ["nel 2025 a marzo quanto ho speso", "marzo 2025"],
  ["dall'anno scorso a marzo", "da gennaio 2025 a marzo 2026"],
  ["fatt ott", "ottobre 2026"],
  ["da gennaio a marzo", "1° trimestre 2026"],
  ["fatture 1/10 - 31/10", "ottobre 2026"],
  ["costi gen-mar", "1° trimestre 2026"],
  ["nella seconda metà di ottobre", "dal 16/10/2026 al 31/10/2026"],
  ["la prima settimana di ottobre", "dal 01/10/2026 al 07/10/2026"],
  ["quest'estate", "estate 2026"],
  ["quanto spendo all'anno", "gli ultimi 12 mesi"],
  ["a fine ottobre da inizio anno", "da gennaio a ottobre 2026"],
  ["quanta iva a oggi?", undefined],
  ["il 22 per cento", undefined],
])("what has been: %j is %s", (question, label) => {
  expect(readTime(plainText(question), "last").time?.period.label).toBe(label);
});

// Read with "next", the same words look ahead: January is that of 2027, and "entro il 16" is 16
// December because 16 November is over. Today still counts, so "entro venerdì" on a Friday is the
// day itself. "Entro" also sets isUntil, which tells a deadline from a plain date: "f24 del 16
// dicembre" has the same day without it.
test.each([
  ["scadenze di gennaio", "gennaio 2027", false],
  ["entro venerdì", "20/11/2026", true],
  ["f24 del 16 dicembre", "16/12/2026", false],
  ["cosa scade dopo il 16 dicembre", "dal 17/12/2026 in poi", false],
  ["entro il 16", "16/12/2026", true],
  ["la prossima settimana", "la prossima settimana", false],
  // It is Friday.
  ["entro venerdì prossimo", "27/11/2026", true],
  ["da qui a Natale", "dal 20/11/2026 al 25/12/2026", false],
  ["la settimana del 7 dicembre", "dal 07/12/2026 al 13/12/2026", false],
  ["entro metà dicembre", "dal 01/12/2026 al 16/12/2026", true],
])("what falls due: %j is %s", (question, label, isUntil) => {
  expect(readTime(plainText(question), "next").time).toMatchObject({ period: { label }, isUntil });
});

// The second column is the period asked about, the third the one it is held against. Two months
// are put with the later one first even if named the other way round, as in "agosto contro
// settembre", while "il primo semestre meglio del secondo" keeps its order. A running year is
// compared with the same stretch of the year before, here up to 20 November. With no period named,
// the last three full months stand against the three before them.
test.each([
  ["stiamo fatturando più o meno di ottobre?", "novembre 2026", "ottobre 2026"],
  ["settembre è andato meglio di agosto?", "settembre 2026", "agosto 2026"],
  ["vendite di agosto contro settembre", "settembre 2026", "agosto 2026"],
  ["ottobre rispetto all'anno prima", "ottobre 2026", "ottobre 2025"],
  ["fatturato rispetto all'anno scorso", "2026", "2025 fino al 20/11"],
  ["il trimestre rispetto a quello prima", "4° trimestre 2026", "3° trimestre 2026"],
  ["le spese sono aumentate?", "da agosto a ottobre 2026", "da maggio a luglio 2026"],
  ["gli ultimi tre mesi contro i tre precedenti", "da agosto a ottobre 2026", "da maggio a luglio 2026"],
  ["il primo semestre è andato meglio del secondo?", "da gennaio a giugno 2026", "da luglio a dicembre 2026"],
  ["l'ultimo trimestre è andato meglio del precedente?", "3° trimestre 2026", "2° trimestre 2026"],
  ["luglio, agosto e settembre meglio dei tre mesi prima?", "3° trimestre 2026", "2° trimestre 2026"],
  ["questo mese sta andando meglio dello scorso?", "novembre 2026", "ottobre 2026"],
  ["di più nella prima metà dell'anno o nella seconda?", "da luglio a dicembre 2026", "da gennaio a giugno 2026"],
  // The largest of October is held against nothing.
  ["la fattura più alta di ottobre", undefined, undefined],
])("%j holds %s against %s", (question, own, other) => {
  const { time } = readTime(plainText(question), "last");
  expect(time?.comparedWith?.label).toBe(other);
  // The period holds both sides as parts, and its own side is the first part that is not the very
  // object in comparedWith. The test is on identity, so a copy there would be taken for the own
  // side. Where nothing is compared there must be no parts either, or the first of them would be
  // found.
  expect(time?.period.parts?.find((part) => part !== time.comparedWith)?.label).toBe(own);
});

test("in January a quarter without its year is the one that is over", () => {
  // Replaces the day set before each test. On 12 January the fourth quarter of 2027 is far off, so
  // the one of 2026 is meant.
  firmOn("2027-01-12");
  expect(readTime("iva del quarto trimestre", "last").time?.period.label).toBe("4° trimestre 2026");
  expect(readTime("bilancio 2026", "last").time?.period.label).toBe("2026");
  // The same "fine anno" goes both ways: looking back it is the year just ended, and for what is
  // still to be paid the year that has begun.
  expect(readTime("credito iva a fine anno", "last").time?.period.label).toBe("2026");
  expect(readTime("cosa devo pagare entro fine anno", "next").time?.period.label).toBe("2027");
});

// Numbers are the hard part, as one figure can be a count of days, an amount or the number of a
// document. "Da 610" is an exact amount, from and to both 610, and no document, whereas "3 e 5"
// are two documents. "Più di" leaves the upper end at infinity. The dot in 2.000 parts thousands,
// and "diecimila" in letters counts as well. Words that were understood leave the rest: "senza
// IVA" is gone from "totale fatture".
test.each<[string, object]>([
  ["fatture scadute da più di 60 giorni", { overdue: { days: 60 } }],
  ["clienti in ritardo", { overdue: { days: 1 } }],
  ["totale fatture senza IVA", { vat: "without", rest: "totale fatture" }],
  ["quanto spendo di luce al mese", { each: "average" }],
  ["chi mi deve più di 2.000 euro", { amount: { from: 2000, to: Number.POSITIVE_INFINITY } }],
  ["chi mi deve più di diecimila euro", { amount: { from: 10_000, to: Number.POSITIVE_INFINITY } }],
  ["la fattura da 610", { amount: { from: 610, to: 610 }, documents: [] }],
  ["le fatture 3 e 5", { documents: ["3", "5"] }],
  ["102/A è pagata?", { documents: ["102/a"] }],
  ["fatture di 3 mesi fa", { documents: [] }],
  ["TD17 o TD18?", { documents: [] }],
])("%j holds %j", (question, conditions) => {
  expect(readConditions(plainText(question))).toMatchObject(conditions);
});

/**
 * The names mix rare words with everyday ones such as "studio", "servizi" and "energia", so that
 * the cases below can ask when such a word is a name and when it is not.
 */
const names = {
  clients: ["Idrotermica Lario S.r.l.", "Nuova Servizi S.r.l."],
  customers: ["Rossi Costruzioni S.r.l.", "Studio Legale Ferri"],
  suppliers: ["Enel Energia S.p.A.", "Immobiliare San Carlo S.r.l."],
};

// The second column lists who is found, the third the words that look like a name but fit nobody.
// "Rosi" is close enough to Rossi, yet "carlo" alone does not stand for San Carlo and is reported
// as unknown. The wording around a word decides too: "studio" is a customer in "quanto mi deve lo
// studio", but not in a question on what has to be withheld.
test.each<[string, string[], string[]?]>([
  ["quanto mi deve rossi", ["Rossi Costruzioni S.r.l."]],
  ["qunato mi deve rosi", ["Rossi Costruzioni S.r.l."]],
  ["studio ferri ha pagato?", ["Studio Legale Ferri"]],
  ["quanto devo a Enel e a Rossi", ["Rossi Costruzioni S.r.l.", "Enel Energia S.p.A."]],
  ["quanto ha fatturato idrotermica", ["Idrotermica Lario S.r.l."]],
  ["quanto devo a san carlo", ["Immobiliare San Carlo S.r.l."]],
  ["quanto devo a carlo", [], ["carlo"]],
  // Words of the trade name nobody, and a word that nobody is called by takes no answer away.
  ["mostrami i casi rossi da validare", []],
  ["quanto spendo di energia", []],
  ["fatture del servizio clienti", [], ["servizio"]],
  ["quanto ho fatturato complessivamente", []],
  ["quali pagamenti partono domani", []],
  ["quanto mi deve il signor rossi", ["Rossi Costruzioni S.r.l."]],
  // A common word is somebody's name where he owes or pays, and nobody's where a rule is asked for.
  ["quanto mi deve lo studio", ["Studio Legale Ferri"]],
  ["lo studio ha pagato?", ["Studio Legale Ferri"]],
  ["lo studio quando paga mi deve trattenere qualcosa", []],
  ["quanto mi deve il comune", [], ["comune"]],
  ["quanto mi deve pippo", [], ["pippo"]],
  ["quanto costa un operaio", [], ["operaio"]],
  ["quanto devo a donati", [], ["donati"]],
  ["quanto mi deve studio donati", [], ["donati"]],
  // Begun like a name
  ["quanto devo a immob", ["Immobiliare San Carlo S.r.l."]],
  // A long word that hardly differs is a name wherever it stands, with its article in one piece, too.
  ["idrotermca documenti mancanti", ["Idrotermica Lario S.r.l."]],
  ["lidrotermica ha fatture scartate?", ["Idrotermica Lario S.r.l."]],
  ["immobiliari san carlo quanto devo", ["Immobiliare San Carlo S.r.l."]],
  ["le nostre fatture di novembre quante sono", []],
  ["quanto legno ho comprato", [], ["legno"]],
  // How something is, or how somebody feels, is nobody's name.
  ["totale fornitori scaduto ad oggi, diviso per fornitore", []],
  ["chi è messo peggio coi fornitori scaduti", []],
  ["scusa non sono molto pratica.. i miei clienti mi hanno pagato tutti?", []],
  ["quanto è uscito ai fornitori nello stesso mese", []],
])("%j names %j", (question, named, unknown = []) => {
  const reading = read(question, names);
  // Clients of the firm and their customers or suppliers come in separate lists, and are joined
  // here because the table does not tell them apart.
  const found = [
    ...reading.companies.map(({ ragioneSociale }) => ragioneSociale),
    ...reading.parties.map(({ denominazione }) => denominazione),
  ];
  // Both lists are sorted, so the order in which names are found does not matter. The table's own
  // array is copied first, as sort changes the array it is called on.
  expect([found.sort(), reading.unknown]).toEqual([[...named].sort(), unknown]);
});

// The verb alone does not settle the direction of the money. "Chi è indietro coi pagamenti" is
// about customers, while "sono indietro coi fornitori" is about oneself. Questions on both
// directions get a topic of their own: what is still open is "open-items", what has already moved
// is "in-and-out", and spending against invoicing is "result".
test.each([
  ["quante fatture sono uscite a ottobre", "sales"],
  ["fatture entrate questa settimana", "purchases"],
  ["quanto ho dato a enel quest'anno", "paid"],
  ["quanto ho portato a casa dai clienti a settembre", "collected"],
  ["chi è indietro coi pagamenti", "to-collect"],
  ["soldi in arrivo a dicembre", "to-collect"],
  ["sono indietro coi fornitori?", "to-pay"],
  ["quanto vuole enel da me", "to-pay"],
  ["quanti soldi mi servono a dicembre", "due"],
  ["devo prendere di più o dare di più", "open-items"],
  ["devo di più ai fornitori o mi devono di più i clienti", "open-items"],
  ["quanto entra e quanto esce a dicembre", "open-items"],
  ["quest'anno è uscito più di quanto è entrato", "in-and-out"],
  ["a marzo ho pagato meno di quel che ho incassato?", "in-and-out"],
  ["ho speso più di quanto ho fatturato?", "result"],
])("%j: who pays whom is %s", (question, topic) => {
  expect(read(question, names).topic).toBe(topic);
});

// Without its accent "sara" is also the verb "sarà". It is the adviser in the first two questions,
// and the verb in "l'iva quanto sara", which stays on VAT.
test.each([
  ["cosa vuole sara da me", "requests"],
  ["la sara cosa sta aspettando", "requests"],
  ["l'iva quanto sara", "vat"],
])("whoever is called like that works for the firm: %j is on %s", (question, topic) => {
  expect(read(question, { advisers: ["sara"] }).topic).toBe(topic);
});

// The last question of each list is the one that is read. What it leaves open comes from those
// before it, and what it names replaces just that: "e a settembre?" keeps the sales and changes
// the month, "e ferri?" keeps the topic and changes the party. A "grazie" in between breaks
// nothing. Conditions can also be dropped, as "e le altre?" gives up the overdue ones. The time is
// kept apart by use: `time` is when something happened, `dueTime` when it is to be paid.
test.each<[string[], object]>([
  [
    ["quanto ho incassato a settembre", "e il mese prima?"],
    { topic: "collected", time: { period: { label: "agosto 2026" } } },
  ],
  [
    ["quanta iva devo pagare a dicembre?", "quando la devo pagare?"],
    { topic: "vat", dueTime: { period: { label: "dicembre 2026" } } },
  ],
  [
    ["quante fatture ho fatto a ottobre", "e di queste quante sono da incassare?"],
    { topic: "to-collect", by: "issue" },
  ],
  [["ricavi di aprile", "e i costi?"], { topic: "result", time: { period: { label: "aprile 2026" } } }],
  [["quanto mi deve rossi", "e ferri?"], { topic: "to-collect", parties: [{ denominazione: "Studio Legale Ferri" }] }],
  [
    ["quanto mi deve rossi", "e quanto gli ho fatturato?"],
    { topic: "sales", parties: [{ denominazione: "Rossi Costruzioni S.r.l." }] },
  ],
  [["fattura 3", "quando scade?"], { documents: ["3"] }],
  [
    ["quanto ho fatturato a ottobre", "grazie", "e a settembre?"],
    { topic: "sales", time: { period: { label: "settembre 2026" } } },
  ],
  [["quanto devo a enel", "di cui scaduto?"], { topic: "to-pay", overdue: { days: 1 }, unknown: [] }],
  [["quanto devo a enel", "di cui scaduto?", "e le altre?"], { topic: "to-pay", overdue: undefined }],
  [["iva di ottobre", "entro quando va versata?"], { topic: "vat", time: { period: { label: "ottobre 2026" } } }],
  [["iva di ottobre", "e l'acconto?"], { topic: "vat-advance" }],
  [
    ["fatturato terzo trimestre", "e il secondo?"],
    { topic: "sales", time: { period: { label: "2° trimestre 2026" } } },
  ],
  [["costi di ottobre", "quindi quanto mi resta?"], { topic: "result", time: { period: { label: "ottobre 2026" } } }],
  [["bianchi mi deve qualcosa", "quanto mi deve rossi", "due righe per sollecitarlo"], { topic: "reminder" }],
  [["chi mi deve ancora dei soldi", "quelli già scaduti?"], { topic: "to-collect", overdue: { days: 1 } }],
  [["quanto devo ai fornitori", "e quello scaduto?"], { topic: "to-pay", overdue: { days: 1 } }],
  [["entro quando va fatta la lipe", "per quali clienti la devo fare"], { topic: "lipe" }],
  [["fatture da registrare", "e tra quelle emesse?"], { topic: "to-post", asks: "data" }],
  [
    ["chi non mi ha ancora mandato i documenti", "prepara un sollecito x carlo"],
    { topic: "request-reminder", parties: [], unknown: [] },
  ],
  [
    ["fatturato di settembre", "e ad agosto?", "quale dei due è andato meglio"],
    { topic: "sales", time: { period: { label: "agosto 2026 e settembre 2026" } } },
  ],
  [["quanta iva devo pagare", "e come la pago"], { topic: "f24", asks: "how" }],
  [["che documenti aspetta lo studio", "dove li carico"], { topic: "requests", asks: "how" }],
  [["quanto devo a enel", "e i clienti?"], { topic: "to-collect", parties: [] }],
  [
    ["quanto mi deve rossi", "quanto compra da me"],
    { topic: "sales", parties: [{ denominazione: "Rossi Costruzioni S.r.l." }] },
  ],
  // "Those" were issued then; without them it is the money that came in then, and what is open is so today.
  [["fatture di ottobre", "quante ne hanno pagate"], { topic: "collected", by: "issue" }],
  [["quanto ho fatturato quest'anno", "e incassato?"], { topic: "collected", by: "due" }],
  [["quanto ho incassato a ottobre", "e quanto mi devono ancora"], { topic: "to-collect", time: undefined }],
  [
    ["iva sugli acquisti di ottobre", "e sulle vendite?"],
    { topic: "vat", time: { period: { label: "ottobre 2026" } } },
  ],
  [["clienti scaduti", "solo quelli oltre 60 giorni", "e oltre 90?"], { topic: "to-collect", overdue: { days: 90 } }],
  [["codice tributo iva di ottobre", "entro quando la verso"], { topic: "vat" }],
  // How one stands is asked of what was spoken of.
  [
    ["quanto devo a enel", "siamo in pari coi pagamenti?"],
    { topic: "to-pay", parties: [{ denominazione: "Enel Energia S.p.A." }] },
  ],
  [["quanta iva devo pagare", "l'altra volta quanto era"], { topic: "vat", pick: "latest" }],
  [["chi mi deve dei soldi", "e quelli che dovevano gia aver pagato?"], { topic: "to-collect", overdue: { days: 1 } }],
  [["quanto mi deve rossi", "di quali fatture si tratta"], { topic: "to-collect" }],
  [["quanto ho speso quest'anno", "utile?"], { topic: "result", time: { period: { label: "2026" } } }],
  [["che iva metto a un condominio per la caldaia", "e la ritenuta?"], { topic: "withholding" }],
  [["come si fa una nota di credito", "e qui dentro come si fa"], { topic: "notes", asks: "how" }],
  [["chi non mi ha ancora mandato i documenti", "e l'iva l'hanno pagata?"], { topic: "vat" }],
  [["ho mandato tutte le fatture", "quando mi pagano"], { topic: "to-collect" }],
  [["codice tributo inps", "entro quando"], { topic: "f24" }],
  [["quanto è entrato a ottobre", "e uscito?"], { topic: "paid", time: { period: { label: "ottobre 2026" } } }],
  [["fatture passive da pagare entro fine novembre", "e attive?"], { topic: "to-collect", dueTime: { isUntil: true } }],
  [["quante fatture ho emesso a ottobre", "e ricevute?"], { topic: "purchases" }],
  // A new topic starts anew.
  [["note di credito di ottobre", "posso scaricare il furgone?"], { topic: "deductible", time: undefined }],
])("after %j it is asked for %j", (questions, expected) => {
  // Fields that a case does not list are not checked. An empty list or undefined is a check of its
  // own: `parties: []` after "e i clienti?" makes sure that Enel was let go.
  expect(read(questions, names)).toMatchObject(expected);
});

// The first question by itself sounds like one on credit notes. With an invoice shown, "come la
// mando" is about sending that invoice, so the topic becomes "unsent" and the user asks how.
test("an invoice that was shown is what is sent, whatever the question on it was taken for", () => {
  const { topic, asks } = read(["la nota di credito a rossi", "come la mando"], { shown: "f1" });
  expect({ topic, asks }).toEqual({ topic: "unsent", asks: "how" });
});

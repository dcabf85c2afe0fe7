/*
 * Checks which period is read out of an Italian question, relative to a fixed day. A question is
 * first reduced to plain text, then read with a direction: "last" for what has been, "next" for
 * what falls due. A third argument gives the period spoken of before, from which a follow-up is
 * counted. The result may hold a period, a second one to compare it with, and a flag for "until".
 * Periods are compared by their labels, so the day set before each test decides nearly every
 * expectation.
 */
import { beforeEach, expect, test } from "vitest";
import type { AskedPeriod } from "../../../main/services/assistant/reading/periods";
import { readTime } from "../../../main/services/assistant/reading/times";
import { plainText } from "../../../main/services/assistant/reading/words";
import { listed, periodLabel } from "../../../main/services/assistant/writer/labels";
import { firmOn } from "../../support/firm";

/**
 * A period made of several parts is labelled part by part and joined, as in "marzo 2025 e aprile
 * 2025"; a simple one counts as its own single part. Undefined passes through, so a row can expect
 * that no time was found. Labels follow the dates and not the words: 1 July to 30 September reads
 * "3° trimestre 2026".
 */
const told = (period?: AskedPeriod) => period && listed((period.parts ?? [period]).map(periodLabel));

beforeEach(() => {
  // The books returned are dropped. What matters is the day this call sets, since readTime is
  // given no date of its own.
  firmOn("2026-11-20");
});

// Looking back, a month without a year is the latest one that has begun: October is 2026, December
// 2025. A list or range moves back together, so October, November and December are all of 2025.
// The subject counts too: "al 30 settembre" runs from 1 January for turnover but is a single day
// for a balance. A month that is corrected away is dropped, as in "agosto no, luglio", yet both
// stay when the question needs both, as in "a luglio ma non ad agosto". Words such as "su per giù"
// must yield no time.
test.each([
  ["ottobre", "ottobre 2026"],
  ["ricavi di dicembre", "dicembre 2025"],
  ["IVA quarto trimestre", "4° trimestre 2026"],
  ["costi del mese scorso", "ottobre 2026"],
  ["da novembre a gennaio", "dal 01/11/2025 al 31/01/2026"],
  ["dal 1 al 15 novembre", "dal 01/11/2026 al 15/11/2026"],
  ["dal primo luglio al 30 settembre", "3° trimestre 2026"],
  ["quanto ho venduto fino ad agosto", "dal 01/01/2026 al 31/08/2026"],
  ["il totale arretrato, settembre compreso", "dal 01/01/2026 al 30/09/2026"],
  ["da luglio a settembre compreso", "3° trimestre 2026"],
  ["con l'IVA di settembre compresa", "settembre 2026"],
  ["quanto ho venduto a settembre, IVA compresa", "settembre 2026"],
  ["nel 2025 a marzo e ad aprile", "marzo 2025 e aprile 2025"],
  ["a gennaio quanto restava da dare per dicembre", "dicembre 2025"],
  ["da marzo a oggi", "dal 01/03/2026 al 20/11/2026"],
  ["venerdì scorso", "13/11/2026"],
  ["quanto ho speso quest'inverno", "dal 01/12/2025 al 28/02/2026"],
  ["settembre 25", "settembre 2025"],
  ["fino a ieri", "dal 01/01/2026 al 19/11/2026"],
  ["quest'anno fino a oggi", "dal 01/01/2026 al 20/11/2026"],
  ["2026 a oggi", "dal 01/01/2026 al 20/11/2026"],
  ["l'anno scorso fino a oggi", "dal 01/01/2025 al 20/11/2025"],
  ["10.2026", "ottobre 2026"],
  ["lo stesso mese dell'anno scorso", "dal 01/11/2025 al 20/11/2025"],
  ["quanto ho incassato nel weekend", "dal 14/11/2026 al 15/11/2026"],
  ["l'ultimo trimestre del 2025", "4° trimestre 2025"],
  ["l'ultimo mese del 2025", "dicembre 2025"],
  ["nell'ultima settimana di ottobre", "dal 25/10/2026 al 31/10/2026"],
  ["dalla vigilia in poi", "dal 24/12/2025 al 20/11/2026"],
  ["chi ha pagato dopo il 10 novembre", "dal 11/11/2026 al 20/11/2026"],
  ["2025 e 2026", "2025 e 2026"],
  ["gennaio, marzo e aprile", "gennaio 2026, marzo 2026 e aprile 2026"],
  ["novembre dell'anno scorso", "novembre 2025"],
  ["luglio e agosto 2025", "luglio 2025 e agosto 2025"],
  ["da ottobre 2025 a marzo 2026", "dal 01/10/2025 al 31/03/2026"],
  ["l'anno scorso a novembre", "novembre 2025"],
  ["a ottobre quanto avevo speso l'anno scorso", "ottobre 2025"],
  ["nel 2025 a marzo quanto ho speso", "marzo 2025"],
  ["dall'anno scorso a marzo", "dal 01/01/2025 al 31/03/2026"],
  ["fatt ott", "ottobre 2026"],
  ["da gennaio a marzo", "1° trimestre 2026"],
  ["fatture 1/10 - 31/10", "ottobre 2026"],
  ["costi gen-mar", "1° trimestre 2026"],
  ["nella seconda metà di ottobre", "dal 16/10/2026 al 31/10/2026"],
  ["la prima settimana di ottobre", "dal 01/10/2026 al 07/10/2026"],
  ["quest'estate", "dal 01/06/2026 al 31/08/2026"],
  ["gli ultimi tre mesi dell'anno scorso", "4° trimestre 2025"],
  ["quanto spendo all'anno", "dal 21/11/2025 al 20/11/2026"],
  ["a fine ottobre da inizio anno", "dal 01/01/2026 al 31/10/2026"],
  ["fatturato annuo", "2026"],
  ["no, non ad agosto, a luglio", "luglio 2026"],
  ["luglio invece di agosto", "luglio 2026"],
  ["agosto no, luglio", "luglio 2026"],
  ["luglio, non quella di agosto", "luglio 2026"],
  ["chi ha pagato a luglio ma non ad agosto", "luglio 2026 e agosto 2026"],
  ["chi comprava l'anno scorso e quest'anno no", "2025 e 2026"],
  ["a maggio no, e ad aprile e marzo?", "marzo 2026 e aprile 2026"],
  ["diritto annuale", undefined],
  ["dichiarazioni annuali IVA", undefined],
  ["primo semestre 2026 e 2025", "dal 01/01/2025 al 30/06/2025 e dal 01/01/2026 al 30/06/2026"],
  ["gennaio-ottobre 2026 e 2025", "dal 01/01/2025 al 31/10/2025 e dal 01/01/2026 al 31/10/2026"],
  ["fatturato al 30 settembre", "dal 01/01/2026 al 30/09/2026"],
  ["saldo al 30 settembre", "30/09/2026"],
  ["saldo banca a inizio anno", "31/12/2025"],
  ["iva 3T", "3° trimestre 2026"],
  ["seconda quindicina di ottobre", "dal 16/10/2026 al 31/10/2026"],
  ["l'ultimo esercizio", "2025"],
  ["dell'altro ieri", "18/11/2026"],
  ["ottobre, novembre e dicembre", "ottobre 2025, novembre 2025 e dicembre 2025"],
  ["a fine anno quanto avevo in banca?", "2025"],
  ["quanto fatturo a fine anno?", "2026"],
  ["quanta iva a oggi?", undefined],
  ["siamo su o giù?", undefined],
  ["quanto sarà, su per giù?", undefined],
  ["il 22 per cento", undefined],
])("what has been: %j is %s", (question, label) => {
  // plainText has to come first, because readTime expects words already reduced by it. The January
  // test below skips this step and so writes its questions in that form, "dell anno" without the
  // apostrophe.
  expect(told(readTime(plainText(question), "last").time?.period)).toBe(label);
});

// Looking ahead, January is that of 2027, and "il 16" is 16 December because 16 November is over.
// The flag is true in the rows with "entro" and false in the others, even where a range has an
// end, as in "da qui a Natale". With "entro venerdì" the period is that one day, not the stretch
// up to it. An open end is closed after a year: what is due after 16 December runs to 17/12/2027.
// The three months of the LIPE stay in 2026 despite the direction.
test.each([
  ["scadenze di gennaio", "gennaio 2027", false],
  ["entro venerdì", "20/11/2026", true],
  ["f24 del 16 dicembre", "16/12/2026", false],
  ["cosa scade dopo il 16 dicembre", "dal 17/12/2026 al 17/12/2027", false],
  ["entro il 16", "16/12/2026", true],
  ["la prossima settimana", "dal 23/11/2026 al 29/11/2026", false],
  // It is Friday.
  ["entro venerdì prossimo", "27/11/2026", true],
  ["la prossima estate", "dal 01/06/2027 al 31/08/2027", false],
  ["da qui a Natale", "dal 20/11/2026 al 25/12/2026", false],
  ["la settimana del 7 dicembre", "dal 07/12/2026 al 13/12/2026", false],
  ["entro metà dicembre", "dal 01/12/2026 al 16/12/2026", true],
  ["previsione di cassa a 30 giorni", "dal 20/11/2026 al 20/12/2026", false],
  ["quanto esce a gennaio tra IVA e ritenute", "gennaio 2027", false],
  ["LIPE di luglio, agosto e settembre", "luglio 2026, agosto 2026 e settembre 2026", false],
])("what falls due: %j is %s", (question, label, isUntil) => {
  const { time } = readTime(plainText(question), "next");
  expect([told(time?.period), time?.isUntil]).toEqual([label, isUntil]);
});

// Each row gives the period asked about, then the one it is held against. When only one is named,
// the other is derived: October against 2025 becomes October 2025, and a bare "sono aumentate?"
// sets this year against the last. The order of the words doesn't always decide, since "agosto
// contro settembre" makes September the period asked about. "Gli ultimi tre mesi" leaves out the
// running November and takes August to October, against May to July.
test.each([
  ["stiamo fatturando più o meno di ottobre?", "novembre 2026", "ottobre 2026"],
  ["quanto ho speso in più di affitto nel 2025 rispetto al 2024?", "2025", "2024"],
  ["da gennaio a oggi siamo sopra?", "dal 01/01/2026 al 20/11/2026", "dal 01/01/2025 al 20/11/2025"],
  ["l'affitto quest'anno è più caro?", "2026", "2025"],
  ["settembre era più alta o più bassa?", "settembre 2026", "agosto 2026"],
  ["quella di settembre è più alta o più bassa di luglio?", "settembre 2026", "luglio 2026"],
  ["ottobre rispetto al 2025", "ottobre 2026", "ottobre 2025"],
  ["settembre è andato meglio di agosto?", "settembre 2026", "agosto 2026"],
  ["rispetto a maggio di due anni fa vendo di più?", "maggio 2026", "maggio 2024"],
  ["vendite di agosto contro settembre", "settembre 2026", "agosto 2026"],
  ["ottobre rispetto all'anno prima", "ottobre 2026", "ottobre 2025"],
  ["fatturato rispetto all'anno scorso", "2026", "2025"],
  ["il trimestre rispetto a quello prima", "4° trimestre 2026", "3° trimestre 2026"],
  ["le spese sono aumentate?", "2026", "2025"],
  ["gli ultimi tre mesi contro i tre precedenti", "dal 01/08/2026 al 31/10/2026", "dal 01/05/2026 al 31/07/2026"],
  ["il primo semestre è andato meglio del secondo?", "dal 01/01/2026 al 30/06/2026", "dal 01/07/2026 al 31/12/2026"],
  ["l'ultimo trimestre è andato meglio del precedente?", "3° trimestre 2026", "2° trimestre 2026"],
  ["luglio, agosto e settembre meglio dei tre mesi prima?", "3° trimestre 2026", "2° trimestre 2026"],
  ["questo mese sta andando meglio dello scorso?", "novembre 2026", "ottobre 2026"],
  ["è andato meglio ottobre o quello dell'anno passato", "ottobre 2026", "ottobre 2025"],
  // Summers aren't winters.
  ["l'estate è andata meglio dell'altra?", "dal 01/06/2026 al 31/08/2026", "dal 01/06/2025 al 31/08/2025"],
  ["chi è cresciuto di più nel primo semestre?", "dal 01/01/2026 al 30/06/2026", "dal 01/01/2025 al 30/06/2025"],
  [
    "di più nella prima metà dell'anno o nella seconda?",
    "dal 01/07/2026 al 31/12/2026",
    "dal 01/01/2026 al 30/06/2026",
  ],
  ["di più nel primo o nel secondo trimestre?", "2° trimestre 2026", "1° trimestre 2026"],
  ["differenza di fatturato con l'anno scorso", "2026", "2025"],
  ["rispetto al 2024", "2026", "2024"],
  ["confronto 2025-2026", "2026", "2025"],
  ["mi confronti giugno con giugno di due anni fa?", "giugno 2026", "giugno 2024"],
  // The largest of October is held against nothing.
  ["la fattura più alta di ottobre", undefined, undefined],
])("%j holds %s against %s", (question, own, other) => {
  const { time } = readTime(plainText(question), "last");
  expect(told(time?.comparedWith)).toBe(other);
  // The period is told only when there is something to compare it with. The last row needs this:
  // its question does name October, but as no comparison may be found, both sides are expected to
  // be undefined.
  expect(told(time?.comparedWith && time.period)).toBe(own);
});

// The two dates are the period of the question before. A follow-up keeps its shape where it can:
// "e nel 2025?" after the first half of 2026 is the first half of 2025, but after that same half
// it can only widen to all of 2025. Likewise "e quest'anno?" after July 2025 gives July 2026,
// while after December 2025 it gives the whole year, as December 2026 hasn't begun. "Prossimi 60"
// takes its days from the earlier stretch and ends on 19/01/2027.
test.each([
  // A month stays in the year that was spoken of, and what is beside it is counted from there.
  ["e a marzo?", "2025-01-01", "2025-12-31", "marzo 2025"],
  ["e ad aprile?", "2025-03-01", "2025-03-31", "aprile 2025"],
  ["e a settembre?", "2026-10-01", "2026-10-31", "settembre 2026"],
  ["e il mese prima?", "2026-07-01", "2026-07-31", "giugno 2026"],
  ["e l'anno scorso?", "2026-07-01", "2026-07-31", "luglio 2025"],
  ["un anno fa?", "2026-07-01", "2026-07-31", "luglio 2025"],
  ["e a fine anno scorso?", "2026-07-01", "2026-07-31", "2025"],
  ["e l'anno scorso?", "2025-01-01", "2025-12-31", "2025"],
  ["e l'anno prima?", "2025-01-01", "2025-12-31", "2024"],
  ["e la prima?", "2025-01-01", "2025-12-31", undefined],
  ["e quest'anno?", "2025-07-01", "2025-07-31", "luglio 2026"],
  ["e quest'anno?", "2025-12-01", "2025-12-31", "2026"],
  ["e la prossima?", "2026-11-16", "2026-11-22", "dal 23/11/2026 al 29/11/2026"],
  ["e l'anno scorso a quest'ora?", "2026-01-01", "2026-12-31", "dal 01/01/2025 al 20/11/2025"],
  ["e l'anno scorso fino ad aprile?", "2026-01-01", "2026-12-31", "dal 01/01/2025 al 30/04/2025"],
  ["e nei primi mesi dell'anno?", "2026-10-01", "2026-10-31", "dal 01/01/2026 al 30/04/2026"],
  ["e tutti e tre i primi mesi insieme?", "2026-03-01", "2026-03-31", "1° trimestre 2026"],
  ["e l'ottobre prima?", "2026-10-01", "2026-10-31", "ottobre 2025"],
  ["e nel secondo?", "2026-07-01", "2026-09-30", "2° trimestre 2026"],
  ["e il quarto quando va versato?", "2026-07-01", "2026-09-30", "4° trimestre 2026"],
  ["e nel 2025?", "2026-01-01", "2026-06-30", "dal 01/01/2025 al 30/06/2025"],
  ["e nel 2025?", "2025-01-01", "2025-06-30", "2025"],
  // "Da gennaio" is this year, which only hasn't ended.
  ["e nel 2025?", "2026-01-01", "2026-11-20", "2025"],
  ["e l'anno scorso?", "2026-01-01", "2026-11-20", "2025"],
  ["novembre finora", "2025-10-01", "2025-10-31", "novembre 2026"],
  // Yesterday has no last year.
  ["e l'anno scorso?", "2026-11-19", "2026-11-19", "2025"],
  ["l'anno scorso ottobre invece", "2025-09-01", "2025-09-30", "ottobre 2025"],
  ["e la sett prox?", "2026-11-16", "2026-11-22", "dal 23/11/2026 al 29/11/2026"],
  ["e nei prossimi 60?", "2026-11-20", "2026-12-20", "dal 20/11/2026 al 19/01/2027"],
  // The next three of a list, and whoever comes next in it
  ["solo gli ultimi tre", "2025-01-01", "2025-12-31", undefined],
  ["e dopo?", "2025-01-01", "2025-12-31", undefined],
  // What was asked without a time before "e l'anno scorso?" is this year.
  ["quanto in più?", "2025-01-01", "2025-12-31", "2026"],
  ["di quanto è cambiato?", "2025-01-01", "2025-12-31", "2026"],
])("%j after %s to %s is %s", (question, from, to, label) => {
  expect(told(readTime(plainText(question), "last", { from, to }).time?.period)).toBe(label);
});

test("in January a quarter without its year is the one that is over", () => {
  // This replaces the November day set before each test, and has to run before the first reading.
  firmOn("2027-01-12");
  expect(told(readTime("iva del quarto trimestre", "last").time?.period)).toBe("4° trimestre 2026");
  expect(told(readTime("bilancio 2026", "last").time?.period)).toBe("2026");
  expect(told(readTime("fatturato anno precedente", "last").time?.period)).toBe("2026");
  // January to March 2027 has begun but isn't over, so the range goes back a year as a whole.
  expect(told(readTime("fatturato gen-mar", "last").time?.period)).toBe("1° trimestre 2026");
  expect(told(readTime("fatturato primo semestre", "last").time?.period)).toBe("dal 01/01/2026 al 30/06/2026");
  // "Dell anno" means the running year, even twelve days into it.
  expect(told(readTime("prima fattura dell anno", "last").time?.period)).toBe("2027");
  // January 2027 has begun and February hasn't; the two must share a year, so both are of 2026.
  expect(told(readTime("gennaio febbraio", "last").time?.period)).toBe("gennaio 2026 e febbraio 2026");
  // A year said once at the end holds for the start of the range too.
  expect(told(readTime("gennaio fino a aprile 2025", "last").time?.period)).toBe("dal 01/01/2025 al 30/04/2025");
  // On the 12th the 15th is still ahead, so the range stays in this month although its first day
  // has passed.
  expect(told(readTime("scadenze dal 1 al 15", "next").time?.period)).toBe("dal 01/01/2027 al 15/01/2027");
  // Until then what is told without a time is the year before.
  expect(told(readTime("e l anno prima", "last").time?.period)).toBe("2025");
  // The same "fine anno" is the end of 2026 looking back, and of 2027 in the next line, looking
  // ahead.
  expect(told(readTime("credito iva a fine anno", "last").time?.period)).toBe("2026");
  expect(told(readTime("cosa devo pagare entro fine anno", "next").time?.period)).toBe("2027");
});

/*
 * Asks the assistant everyday tax questions through the "ai.ask" command and compares the first
 * line of what it answers with the text expected. One helper serves all the tests: it builds an
 * application on a set of books, puts a question or a chain of them to it and keeps the last
 * answer. The books come from one workshop, and two further sets are derived from it by copying,
 * so that a question can be put under the ordinary rules and under the flat rate. In a chain, the
 * earlier questions are there to give the last one its subject.
 */
import { describe, expect, test } from "vitest";
import type { Company, Snapshot } from "../../../shared/contracts";
import { application } from "../../support/requests";
import { workshop } from "../../support/workshop";

/** The first line that the manager of such a company hears after the last question. */
async function firstLine(data: Snapshot, questions: string | string[]): Promise<string> {
  // The whole chain goes to one application, since a follow-up such as "e la luce?" says nothing
  // without the question before it.
  const app = application(data);
  let heard = "";
  // Wrapping and flattening makes one shape of both kinds of input: "a" becomes ["a"], and ["a",
  // "b"] stays as it is. An empty list would ask nothing and give back an empty line.
  for (const question of [questions].flat()) {
    // The questions are awaited one after another, because their order is what makes the last one
    // a follow-up. Each answer overwrites the one before, so what is said to the earlier questions
    // isn't checked.
    heard = (await app.command("manager", "ai.ask", { question })).content;
  }
  // split gives back at least one piece, which is why the "!" holds even for an empty answer.
  // Currency formatting can put a no-break space before the euro sign; it becomes a plain one, so
  // that the expected texts can be typed with ordinary spaces.
  return heard.split("\n")[0]!.replaceAll("\u00a0", " ");
}

/**
 * Built once when the module is loaded and shared by the tests below, so the sets that follow copy
 * it with spreads and map instead of changing it.
 */
const withVat = workshop();
/**
 * Replaces the regime and the legal form; whatever else the company has, its ATECO code included,
 * stays.
 */
const asOwner = (company: Company): Company => ({
  ...company,
  accountingRegime: "forfettario",
  legalForm: "professionista",
});
/**
 * Companies and invoices have to change together, or a company under the flat rate would have
 * invoices that bear VAT. The rate of a line becomes 0 and a nature code is set with it, as an
 * Italian e-invoice needs one wherever the rate is 0. The other fields are copied as they stand:
 * nothing is computed anew from the new rate. "as const" keeps the literal type of the code, which
 * would otherwise widen to string.
 */
const underFlatRate: Snapshot = {
  ...withVat,
  companies: withVat.companies.map(asOwner),
  invoices: withVat.invoices.map((invoice) => ({
    ...invoice,
    lines: invoice.lines.map((line) => ({ ...line, vatRate: 0, vatNature: "N2.2" as const })),
  })),
};

/**
 * Under the flat rate the income is a share of what came in, and that share depends on the ATECO
 * code. With this one it is the 78% that the test on the year's income expects.
 */
const designer: Snapshot = {
  ...underFlatRate,
  companies: underFlatRate.companies.map((company) => ({ ...company, ateco: "74.10.21" })),
};

// A row of the first table has what is asked and how the answer to the last question must begin.
// Several questions check what is carried over: after the withholding for a notary, "su 1500 euro
// quanto è" must come to 300,00 €, though it no longer names the withholding. A follow-up may also
// change the case: "e 4900" after 5000 euro in cash has to turn into a yes.
describe("whoever tells a case hears first what the rule says to it", () => {
  test.each<[string | string[], string]>([
    // What an invoice of the books would fit
    ["caldaia consegnata ad aprile con ddt, fattura differita entro quando", "per le consegne di aprile 2026"],
    [
      "fattura di dicembre incassata a gennaio in che anno conta",
      "in contabilita ordinaria conta l'anno in cui consegni",
    ],
    [["quanto devo versare tra iva e tari", "codice tributo dell'iva?"], "per l'IVA di aprile 2026 il codice e 6004"],
    // VAT on what is sold
    ["cambio la caldaia a un privato, iva 10 o 22?", "10% sul lavoro in un'abitazione"],
    ["che iva metto se riparo un rubinetto in un ufficio", "22%"],
    ["per un impianto a un'impresa edile ci va l'iva?", "no, l'IVA non si mette"],
    ["in subappalto la faccio senza iva, giusto?", "si, l'IVA non si mette"],
    ["natura iva per un subappalto", "natura N6.3"],
    ["che iva metto a un cliente francese", "di regola senza IVA"],
    ["iva sulle camicie", "22%"],
    ["all'osteria il vino servito al tavolo va al 10 o al 22", "10%"],
    ["una bottiglia di vino da portare via che iva ha", "22%"],
    ["monto un condizionatore in uno studio medico che iva ci va", "22%"],
    ["vendo una borsa a un privato, che iva metto", "22%"],
    // What is taken off the taxes: of the cost, or of its VAT
    ["l'iva di una cena con i clienti la detraggo?", "no, l'IVA"],
    ["l'iva del telefono la scarico tutta?", "no, solo in parte: l'IVA"],
    ["il telefono lo scarico tutto?", "no, solo in parte: telefono"],
    ["l'auto data a un dipendente quanto si deduce", "in parte: si deduce il 70% dei costi"],
    ["regali di natale ai dipendenti, che limite c'e?", "fino a 1.000 euro"],
    ["se porto a cena un fornitore la scarico?", "si, in parte: pasti offerti"],
    ["ho solo lo scontrino, recupero l'iva?", "no, con il solo scontrino"],
    [
      ["ho uno scontrino di una spesa come lo inserisco", "e l'iva di quello la recupero?"],
      "no, con il solo scontrino",
    ],
    [["ho preso una multa col furgone", "la posso mettere nelle spese?"], "no, le multe"],
    [["l'affitto del negozio lo scarico", "e la luce?"], "si, lo stesso vale per la luce"],
    [["posso scaricare la cena con un cliente", "e se ho solo lo scontrino"], "no, con il solo scontrino"],
    [
      "ho comprato un furgone da un privato, lo scarico?",
      "si, se serve all'attivita il costo si deduce, con una ricevuta",
    ],
    // What goes on is on the same case, unless it tells another
    [["che iva metto a un privato francese", "e se è una ditta"], "di regola senza IVA a un'impresa"],
    [["che iva metto se cambio un rubinetto in casa", "e a un'impresa edile", "che natura metto"], "natura N6.7"],
    [["fattura di google che documento faccio", "e per la merce dalla germania, che codice"], "TD18"],
    [
      ["devo fare la ritenuta al notaio", "su 1500 euro quanto è"],
      "la ritenuta su un compenso di 1.500,00 € e di 300,00 €",
    ],
    [
      ["parcella dell'avvocato 1200 + cassa + iva, che ritenuta faccio", "quindi quanto gli pago"],
      "il totale della fattura meno 240,00 € di ritenuta",
    ],
    [["devo trattenere la ritenuta al geometra", "e se la verso in ritardo"], "se versi la ritenuta in ritardo"],
    [["il condominio mi trattiene il 4%, è giusto?", "e lo recupero?"], "si, la ritenuta che ti hanno trattenuto"],
    [["un cliente mi vuole pagare 5000 euro in contanti", "e 4900"], "si, 4.900,00 €"],
    [
      ["devo integrare una fattura in reverse charge", "e se il fornitore è forfettario"],
      "un fornitore in regime forfettario",
    ],
    [["un cliente vuole la fattura dopo lo scontrino", "e l'iva la pago due volte?"], "no, richiama lo scontrino"],
    // Cash and cards
    ["posso prendere 3000 euro in contanti", "si, 3.000,00 €"],
    ["ho pagato 3000 euro in contanti, ho sbagliato?", "no, 3.000,00 € in contanti si possono"],
    ["un cliente mi vuole dare 5000 euro in contanti, posso?", "no, 5.000,00 €"],
    ["posso pagare gli operai in contanti", "no, gli stipendi"],
    ["posso rifiutare il bancomat sotto i 10 euro", "no, chi vende"],
    ["pago un fornitore 6000 euro in contanti, rischio?", "si, 6.000,00 € in contanti non si possono"],
    // Invoices and what changes after them
    ["devo fare fattura anche se il cliente paga cash?", "si, ogni incasso"],
    ["un cliente mi rende merce che avevo già fatturato, che documento faccio", "una nota di credito (TD04)"],
    ["se il cliente non mi paga l'iva la devo versare lo stesso?", "si, l'IVA di una fattura emessa"],
    ["posso aspettare che mi paghino per versare l'iva?", "no, l'IVA di una fattura emessa"],
    ["td04 o td05 se ho fatturato troppo", "una nota di credito (TD04)"],
    ["un cliente è fallito, che faccio con la fattura", "se il cliente e in una procedura concorsuale"],
    ["devo mettere il bollo?", "no, sulle fatture con IVA il bollo non va"],
    ["quanto deve trattenere il condominio su 1000 euro", "sui lavori e servizi"],
    ["il condominio quando paga mi deve trattenere qualcosa?", "si, sui lavori e servizi"],
    ["che scritta devo mettere in fattura", "se in fattura c'e l'IVA non serve"],
    ["posso fare una sola fattura per più lavori dello stesso mese?", "si, piu lavori"],
    [["se vendo una camicia a un privato basta lo scontrino?", "e se me la riporta indietro"], "se riprendi merce"],
    // What is brought back was sold with a receipt, unless an invoice is spoken of.
    ["mi riportano un paio di guanti, faccio la nota di credito?", "se riprendi merce venduta con lo scontrino"],
    ["si è rotta la cassa, come faccio gli scontrini?", "chiama subito un tecnico"],
    ["una turista svizzera vuole comprare senza iva, posso?", "in negozio metti l'IVA italiana anche a uno straniero"],
    // Withholding: on whose invoice, how much, when
    ["parcella di un avvocato, quanta ritenuta e che codice tributo", "la ritenuta e di regola il 20%"],
    [["che ritenuta faccio al geometra", "e la verso entro quando?"], "la ritenuta si versa"],
    ["pago un muratore che lavora per me, devo trattenere qualcosa?", "no, a un'impresa"],
    ["il bollo sulla fattura esente di 100 euro serve?", "si, su una fattura"],
    ["a un agente forfettario faccio la ritenuta?", "no, a un professionista o agente"],
    ["un omaggio da 60 euro a un cliente, l'iva la detraggo?", "no, l'IVA"],
    ["la cu per i forfettari bisogna ancora farla?", "no, ai professionisti"],
    // What is asked of a rule afterwards, without naming it
    [["fattura di google irlanda, che td uso?", "entro quando lo mando?"], "TD17, TD18 e TD19 si trasmettono"],
    [["fattura di google irlanda, che td uso?", "va pagata l'iva?"], "si, il fornitore estero non mette l'IVA"],
    [["quando devo fare la fattura dopo un lavoro?", "la multa quant'è?"], "per una fattura in ritardo"],
    [["quando devo fare la fattura dopo un lavoro?", "e se non mi ha ancora pagato?"], "no, per un lavoro"],
  ])("%j", async (questions, said) => {
    const heard = await firstLine(withVat, questions);
    // Just the beginning is compared, so the rest of the line may be reworded freely. "Risposta: "
    // has 10 characters, so for "22%" the first 13 count. Comparing a slice, not a yes or no, lets
    // a failing row show what was heard.
    expect(heard.slice(0, "Risposta: ".length + said.length)).toBe(`Risposta: ${said}`);
  });

  // The same words can get another answer here: an invoice of December collected in January counts
  // by delivery in the table above and by collection under the flat rate. The stamp duty is asked
  // on both sides of its threshold: 60 euro gives a no, and "e per 100?" after it a yes, so the
  // follow-up must keep the rule and change just the amount.
  test.each<[string | string[], string]>([
    ["devo mettere l'iva in fattura?", "no, in regime forfettario"],
    ["posso scaricare il computer nuovo", "no, in regime forfettario"],
    [["posso scaricare i contributi inps", "ma il computer nuovo lo posso scaricare?"], "no, lo stesso vale"],
    [["quanto posso fatturare in forfettario", "e se supero i 100 mila"], "il limite e di 85.000"],
    ["posso scaricare i contributi inps", "si, i contributi"],
    ["ci va il bollo su una fattura da 60 euro?", "no, su una fattura di 60,00 €"],
    [
      ["ci va il bollo su una fattura da 60 euro?", "e per 100?"],
      "si, su una fattura senza IVA di 100,00 € va il bollo",
    ],
    ["che succede se manca il bollo sulle mie fatture", "se il bollo manca in fattura lo aggiunge l'Agenzia"],
    ["un cliente vuole trattenermi il 20% di ritenuta, è giusto?", "no, in regime forfettario"],
    ["posso fare una ricevuta invece della fattura?", "no, una ricevuta non basta"],
    ["pago un fotografo, devo togliergli la ritenuta?", "no, in regime forfettario non trattieni"],
    [["devo mettere il bollo?", "e come lo aggiungo alla fattura?"], "in fattura il bollo va indicato"],
    [
      "l'abbonamento adobe arriva dall'irlanda senza iva, devo fare qualcosa?",
      "si, il fornitore estero non mette l'IVA: la versi tu",
    ],
    ["fattura di dicembre incassata a gennaio in che anno conta", "in regime forfettario conta l'anno in cui incassi"],
    ["se incasso 90000 euro che succede", "con 90.000,00 € incassati esci dal forfettario dall'anno dopo"],
    ["devo fare lo scontrino?", "no, un professionista"],
    ["devo fare la dichiarazione iva?", "no, in regime forfettario"],
    [
      ["adobe mi fattura dall'irlanda, devo fare qualcosa?", "quindi la loro fattura la posso ignorare?"],
      "no, il fornitore estero non mette l'IVA: la versi tu",
    ],
  ])("under the flat rate: %j", async (questions, said) => {
    const heard = await firstLine(underFlatRate, questions);
    expect(heard.slice(0, "Risposta: ".length + said.length)).toBe(`Risposta: ${said}`);
  });

  // The opening word belongs to the expected text, since the rows differ in it: the one on "iva
  // per cassa" begins with "Risposta:", the others with "In breve:".
  test.each([
    ["cosa vuol dire imponibile", "In breve: l'imponibile e l'importo senza IVA"],
    ["che differenza c'è tra detrarre e dedurre", "In breve: detrarre vuol dire togliere l'IVA"],
    ["cos'è il reverse charge", "In breve: con il reverse charge l'IVA la versa chi compra"],
    ["cosa vuol dire che l'iva è a credito", "In breve: l'IVA e a credito quando"],
    ["che cos'è l'iva per cassa", "Risposta: con l'IVA per cassa"],
  ])("who doesn't know the words is told what they mean: %j", async (question, said) => {
    expect(await firstLine(withVat, question)).toContain(said);
  });

  test("after what came in, the income that it makes under the flat rate, and its taxes", async () => {
    // The chain is kept in two pieces so that it can be stopped after the first, which ends with
    // the income; flattened, it goes on to the tax.
    const ofYear = [["quanto ho incassato quest'anno", "e il reddito col coefficiente?"], ["e al 5% che tasse ho?"]];
    // These are two talks on two applications. The second puts the first two questions again,
    // because "al 5%" needs the income that they lead to.
    const [income, tax] = [await firstLine(designer, ofYear[0]!), await firstLine(designer, ofYear.flat())];
    // The whole line is compared, which ties the test to what the workshop's books collect in
    // 2026: 78% of 2.220,00 € is 1.731,60 €.
    expect(income).toBe("2026, reddito in regime forfettario: 1.731,60 €, il 78% di 2.220,00 € incassati.");
    // The tax is taken on the income, not on what was collected: 5% of 1.731,60 € is 86,58 €,
    // while 5% of 2.220,00 € would be 111,00 €.
    expect(tax).toContain("imposta sostitutiva circa 86,58 € (5%)");
  });

  test("after the limit of the flat rate, how far one is from it", async () => {
    const said = await firstLine(underFlatRate, ["quanto posso fatturare in forfettario", "quindi ci sto larga"]);
    // This yes is drawn from the books and has no "Risposta: " before it. The pattern is bound to
    // the start and leaves the amounts open.
    expect(said).toMatch(/^Si\. 2026, regime forfettario: incassati/);
  });

  test("after the rule on the stamp duty, whether the own invoices bear it", async () => {
    // The second question names neither the stamp duty nor a year: the first has to come from the
    // question before, and April has to be understood as that of 2026.
    const heard = await firstLine(underFlatRate, ["quando ci va il bollo in fattura", "e sulle mie di aprile c'era?"]);
    expect(heard).toMatch(/^No\. Aprile 2026, fatture emesse: il bollo manca/);
  });
});

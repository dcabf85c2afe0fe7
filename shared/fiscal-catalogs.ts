/*
 * Gives the codes that an electronic invoice carries an Italian label and description, as constant
 * tables without any function or computed value. Each table takes its type from the property of
 * the same name in FiscalCatalogs, so a change of shape there shows up here when types are
 * checked. The tables are linked by meaning alone: a rate marked requiresNature calls for a code
 * of the natures, and payment terms go together with a payment mode. The codes themselves are
 * fixed by the FatturaPA format, and other code relies on them as literals, as the matching of
 * credit notes does with TD04. Labels can therefore be reworded freely, codes can't.
 */
import type { FiscalCatalogs } from "./contracts";

// The codes of FatturaPA documents, in the order in which lists show them.

export const invoiceTypes: FiscalCatalogs["invoiceTypes"] = [
  { code: "TD01", label: "Fattura", description: "Fattura immediata ordinaria.", group: "ordinaria" },
  {
    code: "TD02",
    label: "Acconto/anticipo su fattura",
    description: "Acconto o anticipo su successiva fattura.",
    group: "ordinaria",
  },
  {
    code: "TD03",
    label: "Acconto/anticipo su parcella",
    description: "Acconto o anticipo per professionisti.",
    group: "ordinaria",
  },
  {
    code: "TD04",
    label: "Nota di credito",
    description: "Rettifica in diminuzione di documento gia emesso.",
    group: "rettifica",
  },
  {
    code: "TD05",
    label: "Nota di debito",
    description: "Rettifica in aumento di documento gia emesso.",
    group: "rettifica",
  },
  { code: "TD06", label: "Parcella", description: "Documento per prestazioni professionali.", group: "ordinaria" },
  {
    code: "TD16",
    label: "Integrazione reverse charge interno",
    description: "Integrazione per inversione contabile interna.",
    group: "integrazione",
  },
  {
    code: "TD17",
    label: "Integrazione/autofattura servizi estero",
    description: "Servizi ricevuti da soggetti esteri.",
    group: "integrazione",
  },
  {
    code: "TD18",
    label: "Integrazione acquisto beni UE",
    description: "Acquisti intracomunitari di beni.",
    group: "integrazione",
  },
  {
    code: "TD19",
    label: "Integrazione/autofattura beni art. 17",
    description: "Acquisto beni da estero gia presenti in Italia.",
    group: "integrazione",
  },
  {
    code: "TD20",
    label: "Autofattura denuncia",
    description: "Autofattura per regolarizzazione/denuncia.",
    group: "autofattura",
  },
  {
    code: "TD21",
    label: "Autofattura splafonamento",
    description: "Autofattura per splafonamento.",
    group: "autofattura",
  },
  {
    code: "TD22",
    label: "Estrazione beni da deposito IVA",
    description: "Estrazione da deposito IVA.",
    group: "speciale",
  },
  {
    code: "TD23",
    label: "Estrazione beni con versamento IVA",
    description: "Estrazione da deposito IVA con versamento.",
    group: "speciale",
  },
  {
    code: "TD24",
    label: "Fattura differita",
    description: "Fattura differita collegata a DDT/documenti.",
    group: "differita",
  },
  {
    code: "TD25",
    label: "Fattura differita triangolare",
    description: "Fattura differita per triangolazioni interne.",
    group: "differita",
  },
  {
    code: "TD26",
    label: "Cessione beni ammortizzabili",
    description: "Cessione di beni ammortizzabili e passaggi interni.",
    group: "speciale",
  },
  {
    code: "TD27",
    label: "Autoconsumo/cessioni gratuite",
    description: "Autofattura per autoconsumo o cessioni gratuite.",
    group: "autofattura",
  },
  {
    code: "TD28",
    label: "Acquisti San Marino con IVA",
    description: "Comunicazione/autofattura per operazioni San Marino.",
    group: "speciale",
  },
  {
    code: "TD29",
    label: "Omessa o irregolare fatturazione",
    description: "Regolarizzazione cessionario/committente secondo catalogo vigente.",
    group: "autofattura",
  },
];

/**
 * Rates are whole percentages, not fractions: 1000 euro at rate 22 bear 1000 * 22 / 100 = 220 euro
 * of VAT. They have no code, so the number itself identifies an entry and has to stay unique. The
 * flag requiresNature is true for 0 alone, because the format wants a reason wherever no tax is
 * charged and refuses one beside a rate above zero. A line at 0 thus needs one of the natures
 * below, while a line at 10 must have none. A further rate above zero would need the flag set to
 * false.
 */
export const vatRates: FiscalCatalogs["vatRates"] = [
  { rate: 22, label: "IVA 22%", description: "Aliquota ordinaria.", requiresNature: false },
  { rate: 10, label: "IVA 10%", description: "Aliquota ridotta.", requiresNature: false },
  { rate: 5, label: "IVA 5%", description: "Aliquota ridotta speciale.", requiresNature: false },
  { rate: 4, label: "IVA 4%", description: "Aliquota super-ridotta.", requiresNature: false },
  { rate: 0, label: "IVA 0%", description: "Operazione senza imposta: richiede natura IVA.", requiresNature: true },
];

/**
 * The reasons why a line bears no VAT. The macro follows the number before the dot: N3.1 to N3.6
 * are all "non-imponibili", N6.1 to N6.9 all "reverse-charge". Where a number is subdivided, its
 * bare form has no entry, so a search for "N2", "N3" or "N6" by equal code finds nothing. With an
 * N6 nature the tax is due all the same, but from the buyer: a subcontractor bills 1000 euro at
 * rate 0 with N6.3, and the buyer adds the 220 euro of VAT at 22% through an integration such as
 * TD16. Such lines are therefore not exempt, as those with N4 are.
 */
export const vatNatures: FiscalCatalogs["vatNatures"] = [
  { code: "N1", label: "Escluse ex art. 15", description: "Operazioni escluse dal computo IVA.", macro: "escluse" },
  {
    code: "N2.1",
    label: "Non soggette artt. 7-7-septies",
    description: "Operazioni non soggette per territorialita.",
    macro: "non-soggette",
  },
  {
    code: "N2.2",
    label: "Altre non soggette",
    description: "Operazioni non soggette diverse da N2.1.",
    macro: "non-soggette",
  },
  {
    code: "N3.1",
    label: "Esportazioni",
    description: "Operazioni non imponibili esportazioni.",
    macro: "non-imponibili",
  },
  {
    code: "N3.2",
    label: "Cessioni intracomunitarie",
    description: "Operazioni non imponibili UE.",
    macro: "non-imponibili",
  },
  {
    code: "N3.3",
    label: "San Marino",
    description: "Operazioni non imponibili verso San Marino.",
    macro: "non-imponibili",
  },
  {
    code: "N3.4",
    label: "Operazioni assimilate",
    description: "Operazioni assimilate alle esportazioni.",
    macro: "non-imponibili",
  },
  {
    code: "N3.5",
    label: "Dichiarazione intento",
    description: "Operazioni non imponibili a seguito dichiarazione intento.",
    macro: "non-imponibili",
  },
  {
    code: "N3.6",
    label: "Altre non imponibili",
    description: "Altre operazioni non imponibili.",
    macro: "non-imponibili",
  },
  { code: "N4", label: "Esenti", description: "Operazioni esenti.", macro: "esenti" },
  {
    code: "N5",
    label: "Regime del margine",
    description: "Operazioni soggette a regime del margine.",
    macro: "margine",
  },
  {
    code: "N6.1",
    label: "Reverse charge rottami",
    description: "Inversione contabile rottami e materiali di recupero.",
    macro: "reverse-charge",
  },
  {
    code: "N6.2",
    label: "Reverse charge oro/argento",
    description: "Inversione contabile oro e argento puro.",
    macro: "reverse-charge",
  },
  {
    code: "N6.3",
    label: "Reverse charge subappalto edilizia",
    description: "Inversione contabile subappalto edile.",
    macro: "reverse-charge",
  },
  {
    code: "N6.4",
    label: "Reverse charge fabbricati",
    description: "Inversione contabile cessione fabbricati.",
    macro: "reverse-charge",
  },
  {
    code: "N6.5",
    label: "Reverse charge telefoni",
    description: "Inversione contabile telefoni cellulari.",
    macro: "reverse-charge",
  },
  {
    code: "N6.6",
    label: "Reverse charge elettronica",
    description: "Inversione contabile prodotti elettronici.",
    macro: "reverse-charge",
  },
  {
    code: "N6.7",
    label: "Reverse charge edilizia",
    description: "Prestazioni comparto edile e settori connessi.",
    macro: "reverse-charge",
  },
  {
    code: "N6.8",
    label: "Reverse charge energia",
    description: "Operazioni energetiche soggette a inversione contabile.",
    macro: "reverse-charge",
  },
  {
    code: "N6.9",
    label: "Altri reverse charge",
    description: "Altri casi di inversione contabile.",
    macro: "reverse-charge",
  },
  {
    code: "N7",
    label: "IVA assolta in altro Stato UE",
    description: "Vendite a distanza e prestazioni TLC/telematiche.",
    macro: "estero",
  },
];

/**
 * Terms tell how the amount is divided over time, not by what means it is paid, which the modes
 * below tell. In a FatturaPA document one of these codes heads a block of payment data, and each
 * payment within it has its own mode. An invoice of 900 euro in three instalments of 300 has TP01
 * once and a mode such as MP05 three times.
 */
export const paymentTerms: FiscalCatalogs["paymentTerms"] = [
  { code: "TP01", label: "Pagamento a rate", description: "Scadenziario con piu rate." },
  { code: "TP02", label: "Pagamento completo", description: "Pagamento in unica soluzione." },
  { code: "TP03", label: "Anticipo", description: "Pagamento anticipato." },
];

/**
 * The means by which a single payment is made. Codes are texts with two padded digits, so sorting
 * them as texts keeps the order of this table; "MP5" would match no entry. The RID modes, MP09 to
 * MP11, are the national direct debits that the SEPA ones, MP19 to MP21, took over from. They
 * still need their entries, since a document that carries an older code would otherwise find no
 * label here.
 */
export const paymentModes: FiscalCatalogs["paymentModes"] = [
  { code: "MP01", label: "Contanti", description: "Pagamento in contanti." },
  { code: "MP02", label: "Assegno", description: "Assegno bancario." },
  { code: "MP03", label: "Assegno circolare", description: "Assegno circolare." },
  { code: "MP04", label: "Contanti presso tesoreria", description: "Contanti presso tesoreria." },
  { code: "MP05", label: "Bonifico", description: "Bonifico bancario." },
  { code: "MP06", label: "Vaglia cambiario", description: "Vaglia cambiario." },
  { code: "MP07", label: "Bollettino bancario", description: "Bollettino bancario." },
  { code: "MP08", label: "Carta di pagamento", description: "Carta credito/debito." },
  { code: "MP09", label: "RID", description: "Rapporto interbancario diretto." },
  { code: "MP10", label: "RID utenze", description: "RID utenze." },
  { code: "MP11", label: "RID veloce", description: "RID veloce." },
  { code: "MP12", label: "RIBA", description: "Ricevuta bancaria." },
  { code: "MP13", label: "MAV", description: "Pagamento mediante avviso." },
  { code: "MP14", label: "Quietanza erario", description: "Quietanza erario." },
  { code: "MP15", label: "Giroconto", description: "Giroconto." },
  { code: "MP16", label: "Domiciliazione bancaria", description: "Domiciliazione bancaria." },
  { code: "MP17", label: "Domiciliazione postale", description: "Domiciliazione postale." },
  { code: "MP18", label: "Bollettino postale", description: "Bollettino di conto corrente postale." },
  { code: "MP19", label: "SEPA Direct Debit", description: "Addebito diretto SEPA." },
  { code: "MP20", label: "SEPA Direct Debit CORE", description: "Addebito diretto SEPA Core." },
  { code: "MP21", label: "SEPA Direct Debit B2B", description: "Addebito diretto SEPA B2B." },
  { code: "MP22", label: "Trattenuta", description: "Trattenuta su somme gia riscosse." },
  { code: "MP23", label: "PagoPA", description: "Pagamento tramite PagoPA." },
];

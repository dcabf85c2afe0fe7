import type { DeductibilityRule } from "./accounting";
import type { CompanySelection, Request } from "./request";

export interface Company {
  id: string;
  ragioneSociale: string;
  partitaIva: string;
  codiceFiscale: string;
  /** The FatturaPA tax regime, for example "RF01". */
  regimeFiscale: string;
  codiceSdi: string;
  pec: string;
  email: string;
  telefono: string;
  indirizzo: string;
  comune: string;
  provincia: string;
  cap: string;
  paese: string;
  ateco: string;
  rea: string;
  capitaleSociale: number;
  iscrizioneRegistroImprese?: string;
  /** Month and day, "MM-DD". */
  fiscalYearStart: string;
  fiscalYearEnd: string;
  ivaPeriodicity: "mensile" | "trimestrale";
  accountingRegime: "ordinaria" | "semplificata" | "forfettario";
  /**
   * What held before, oldest first. The three fields of the company are what it was last told: whoever asks about a
   * document or a period finds what holds for it through `shared/companies` and `shared/vat`.
   */
  earlierRegimes?: EarlierRegime[];
  /** Absent, like the four fields after it, while the fiscal profile is still to be checked. */
  legalForm?: "ditta_individuale" | "professionista" | "societa_persone" | "societa_capitali" | "ente" | "altro";
  withholdingAgent?: boolean;
  hasEmployees?: boolean;
  inpsManagement?: "nessuna" | "artigiani" | "commercianti" | "gestione_separata" | "altro";
  irapSubject?: boolean;
  chartOfAccountsTemplate: string;
  defaultVatAccount: string;
  defaultCustomerAccount: string;
  defaultSupplierAccount: string;
  iban: string;
  bankName: string;
  accountantName: string;
  accountantEmail: string;
  accountantPhone: string;
  accountantFiscalCode: string;
  sdiChannel: "provider" | "pec" | "manuale";
  sdiProvider: string;
  /** A PNG or JPEG picture as a data URL. */
  logoDataUrl?: string;
  fiscalProfileReviewedAt?: string;
  fiscalProfileReviewedBy?: string;
  deductibilityRules?: DeductibilityRule[];
  demoEnvironment?: boolean;
  /** Of companies that earlier versions have entered the first day of the year. */
  createdAt?: string;
  /** The day since which the firm sees to its taxes, where that isn't the one on which the company was entered. */
  clientSince?: string;
  /** Absent in an archive of an earlier version, until it is known which credit was used there. */
  openingVatCredits?: OpeningVatCredit[];
  setupCompleted?: boolean;
}

/** What somebody has said of the VAT credit that there was when the company became a client: it pays nothing before that. */
export interface OpeningVatCredit {
  /** The last VAT period that was over then. */
  period: string;
  /** Before that period's own VAT is paid, unless that was due before. */
  amount: number;
  confirmedAt: string;
  /** None where an earlier version had paid VAT with it. */
  confirmedByName?: string;
}

/** Earlier versions have kept the accounting regime alone. */
export interface EarlierRegime
  extends Pick<Company, "accountingRegime">,
    Partial<Pick<Company, "regimeFiscale" | "ivaPeriodicity">> {
  /** The first day on which it held no more. */
  until: string;
}

type FiscalProfile = Pick<
  Company,
  "legalForm" | "withholdingAgent" | "hasEmployees" | "inpsManagement" | "irapSubject"
>;

/** `null` opens a question of the fiscal profile again. */
export type CompanyPayload = Partial<Omit<Company, keyof FiscalProfile>> & {
  [Question in keyof FiscalProfile]?: FiscalProfile[Question] | null;
} & {
  /** The first day of a regime that is changed; without it the first of the year. */
  regimeSince?: string;
};

export type CounterpartyKind = "cliente" | "fornitore" | "entrambi";

/** A customer or supplier: both live in `customers`. */
export interface Counterparty {
  id: string;
  companyId: string;
  kind?: CounterpartyKind;
  denominazione: string;
  partitaIva: string;
  codiceFiscale: string;
  codiceSdi: string;
  pec: string;
  email?: string;
  indirizzo: string;
  comune: string;
  provincia: string;
  cap: string;
  paese: string;
}

/** What is known of a party beyond the numbers that tell it from others. */
export type PartyData = Partial<
  Pick<
    Counterparty,
    "denominazione" | "codiceFiscale" | "codiceSdi" | "pec" | "email" | "indirizzo" | "comune" | "provincia" | "cap"
  >
>;

export interface EnteredCounterparty extends Omit<Counterparty, "id" | "companyId">, CompanySelection {
  /** Of a party that is known already, the data that its user has seen and wants to have replaced. */
  replaces?: PartyData;
}

export interface Product {
  id: string;
  companyId: string;
  code: string;
  description: string;
  unitOfMeasure: string;
  unitPrice: number;
  vatRate: number;
  vatNature?: string;
  accountCode: string;
  costCenterCode: string;
  projectCode?: string;
  kind: "servizio" | "bene" | "canone" | "consulenza";
}

export interface RegistriesQueries {
  "companies.list": Request<undefined, Company[]>;
  "products.list": Request<CompanySelection | undefined, Product[]>;
  "customers.list": Request<CompanySelection | undefined, Counterparty[]>;
}

export interface RegistriesCommands {
  /** Without `id` a new company; fields that the page does not send keep their stored values. */
  "company.upsert": Request<CompanyPayload, Company>;
  /** A party that is known already is completed, and corrected where its user wants that. */
  "customer.create": Request<EnteredCounterparty, Counterparty>;
  "product.upsert": Request<Omit<Product, "id" | "companyId"> & { id?: string } & CompanySelection, Product>;
}

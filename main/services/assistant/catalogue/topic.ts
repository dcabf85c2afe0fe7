import type { AreaModule, KnowledgeModule, OperationalIntent } from "../../../../shared/contracts";
import type { Answering } from "../answers/answer";
import type { AiContext } from "../context";
import type { AskedClients } from "../reading/clients";
import { hasModule } from "../roles";

/** A section of the guidance that tells how something is done. */
export type Guide = [module: KnowledgeModule, title: string];

/**
 * What a rule says of itself beside its first line: by when, who does it, what it costs not to follow it, its VAT, what is
 * written, what proves a purchase, in how many years, what becomes of the receipt or the VAT of a sale, how one stands.
 */
export type RuleDetail =
  "term" | "doer" | "penalty" | "vat" | "wording" | "proof" | "years" | "receipt" | "refund" | "standing";

/** Something that Kelvo can tell. */
export interface Topic {
  id: string;
  /**
   * How people ask for it, separated by " / " or on lines of their own; the first is what Kelvo proposes. It learns from
   * them and is tested with them. "Rossi" and "Bianchi" stand for any customer, "Enel" for any supplier,
   * "Beta" for any client of the firm.
   */
  examples: string;
  /** What a question that goes on leaves out: "come la pago?" after VAT. */
  subject?: string;
  /** How one asks for what is done after it: "e poi?" */
  next?: string;
  /** From the data or the law; without it there is the guide alone. */
  answer?: Answering;
  /** For whoever asks how it is done. */
  guide?: Guide;
  /** Where a company's own people do it in another way than their accounting firm. */
  clientGuide?: Guide;
  /** What is asked of a rule afterwards without naming it. */
  details?: RuleDetail[];
  /** Its answer is the way to do something, also with one invoice or with somebody who isn't known yet. */
  isWay?: boolean;
  intent?: OperationalIntent;
  /** Whoever it is closed to is told so: what it is called, and for whom it is open. */
  area?: [title: string, isOpen: (context: AiContext) => boolean];
  /** Whether its figures are those of one customer or supplier, of a time, of a kind of cost where these are named. */
  takes?: ("party" | "time" | "account" | "amount")[];
  /** Who asks after the firm's clients like this hears of them all in one answer; else each client's own is told. */
  tellsClients?: AskedClients[];
  /** Pages of public bodies that it rests on, by their ids. */
  sources?: string[];
}

/** Whether the user may use one of these areas. */
export function uses(...areas: AreaModule[]): (context: AiContext) => boolean {
  return (context) => areas.some((area) => hasModule(context, area));
}

/** The examples of a topic, one by one. */
export function examplesOf({ examples }: Pick<Topic, "examples">): string[] {
  return examples.split(/\s*\n\s*| \/ /).filter(Boolean);
}

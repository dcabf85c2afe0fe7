/*
 * Holds the labels of the deadline types and the form by which a deadline is entered by hand. The
 * form starts from the selected client and a date one month ahead; on submit its inputs are read
 * back by name and sent as one studio.upsertDeadline command. The names in the markup and the keys
 * read at submit must therefore stay in step. The type labels also serve the detail of a deadline.
 */
import type { FiscalDeadlineStatus, FiscalDeadlineType, OperationalRole, ViewId } from "../../shared/contracts";
import { dateOneMonthAhead } from "../../shared/dates";
import { telvara } from "../shell/bridge";
import { closeSaved, typedTexts } from "../shell/forms";
import { closeButton, field, formFoot, options } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { amountInput, parseNumber } from "../ui/inputs";
import { studioClient } from "./perimeter";

// A deadline that no calendar knows, entered by hand.

/** In a list, because an object would put "770" first. */
const types = [
  ["iva", "IVA"],
  ["lipe", "LIPE"],
  ["f24", "F24"],
  ["ritenute", "Ritenute"],
  ["irpef", "IRPEF"],
  ["ires", "IRES"],
  ["irap", "IRAP"],
  ["inps", "INPS"],
  ["inail", "INAIL"],
  ["cu", "Certificazione unica"],
  ["770", "Modello 770"],
  ["iva_annuale", "IVA annuale"],
  ["redditi", "Dichiarazione Redditi"],
  ["acconti_saldi", "Acconti e saldi"],
  ["contributi", "Contributi"],
  ["tributi_locali", "Tributi locali"],
  ["registri", "Registri"],
  ["bilancio", "Bilancio"],
  ["documenti", "Documenti"],
  ["manuale", "Altra scadenza"],
] as const satisfies [type: FiscalDeadlineType, label: string][];

/**
 * The wide key type lets any text be looked up, while the list itself keeps its narrow types. A
 * Map keeps the order of insertion even for "770", so the select shows the types as they are
 * listed.
 */
const typeLabels = new Map<string, string>(types);

/** Knows the types of the list alone: another one does not compile where it is shown. */
export function deadlineTypeLabel(type: (typeof types)[number][0]): string {
  // The fallback shows the bare code if the data hold a type at run time that the compiler could
  // not foresee.
  return typeLabels.get(type) ?? type;
}

/**
 * The statuses ok, attenzione and annullata are not offered as a start. Being Partial, this table
 * also compiles when a newly added status is left out, so whether to offer it has to be decided by
 * hand.
 */
const firstStatuses: Partial<Record<FiscalDeadlineStatus, string>> = {
  da_preparare: "Da preparare",
  da_calcolare: "Da calcolare",
  da_versare: "Da versare",
  preparata: "Preparata",
  in_attesa_documento: "In attesa documento",
  in_attesa_f24: "In attesa F24",
  da_pagare: "Da pagare",
  pagata: "Pagata",
  quietanza_mancante: "Quietanza mancante",
  quietanza_caricata: "Quietanza caricata",
  confermata: "Confermata",
  scaduta: "Scaduta",
  da_verificare: "Da verificare",
  completata: "Completata",
};

/**
 * Unlike the statuses above, every role needs a label here, or the table does not compile.
 */
const requestedRoles: Record<OperationalRole, string> = {
  commercialista: "Commercialista",
  contabile: "Contabile",
  cliente: "Cliente",
  admin: "Admin azienda",
  nessuno: "Nessuno",
};

/**
 * The keys are sent as actionView and cast to ViewId at submit. The compiler does not compare them
 * with that type here, so a new key has to be checked against it by hand.
 */
const areas = {
  vat: "IVA e scadenze",
  cash: "F24 e banca",
  accounting: "Prima nota",
  invoices: "Fatture",
  balance: "Bilancio",
  companies: "Dati azienda",
  security: "Sicurezza",
};

export function renderFiscalDeadlineForm(): Markup {
  const client = studioClient();
  // One date fills two fields: 2026-09-15 is the due date as it stands, and its first seven
  // characters, 2026-09, are the period. The period stays free text, so that a bare year can be
  // typed for an annual duty.
  const dueDate = dateOneMonthAhead();
  return html`
    <form id="fiscal-deadline" class="form" data-form="fiscal-deadline">
      <p class="muted">
        <strong>${client?.ragioneSociale ?? "Cliente selezionato"}</strong>
        Crea un adempimento operativo. La scadenza resta modificabile e tracciata nello Studio.
      </p>
      <input type="hidden" name="companyId" value="${client?.id}">
      <div class="fields">
        ${field({ label: "Tipologia" }, html`<select name="type" required>${options([...typeLabels], "iva")}</select>`)}
        ${field(
          { label: "Periodo" },
          html`<input name="period" required placeholder="2026-08 o annuale 2026" value="${dueDate.slice(0, 7)}">`,
        )}
        ${field(
          { label: "Titolo operativo", whole: true },
          html`<input name="title" required autofocus placeholder="Es. Versamento ritenute luglio 2026">`,
        )}
        ${field({ label: "Scadenza" }, html`<input name="dueDate" type="date" required value="${dueDate}">`)}
        ${field(
          { label: "Importo, se disponibile" },
          amountInput("amount", undefined, html`min="0" placeholder="0,00"`),
        )}
        ${field(
          { label: "Stato iniziale" },
          html`<select name="status">${options(firstStatuses, "da_preparare")}</select>`,
        )}
        ${field(
          { label: "Azione richiesta a" },
          html`<select name="requestedRole">${options(requestedRoles, "commercialista")}</select>`,
        )}
        ${field({ label: "Area collegata" }, html`<select name="actionView">${options(areas, "vat")}</select>`)}
        ${field(
          { label: "Dettaglio e controllo richiesto", whole: true },
          html`<textarea name="detail" rows="4" required placeholder="Indica documento, verifica da svolgere, dipendenze e risultato atteso."></textarea>`,
        )}
      </div>
      <p class="muted">
        La creazione della voce non certifica l'adempimento: chi la completa deve verificare dati, allegati e quietanza quando prevista.
      </p>
      ${formFoot("Crea scadenza", closeButton("Annulla"))}
    </form>`;
}

export async function submitFiscalDeadline(form: HTMLFormElement): Promise<void> {
  // The fields arrive as text. The casts below check nothing at run time: they rely on the selects
  // offering only valid codes. The amount alone is converted, by parseNumber.
  const text = typedTexts(form);
  await telvara.command("studio.upsertDeadline", {
    companyId: text("companyId"),
    type: text("type") as FiscalDeadlineType,
    title: text("title"),
    period: text("period"),
    dueDate: text("dueDate"),
    amount: parseNumber(text("amount")),
    status: text("status") as FiscalDeadlineStatus,
    detail: text("detail"),
    actionView: text("actionView") as ViewId,
    requestedRole: text("requestedRole") as OperationalRole,
  });
  // Reached only when the command has succeeded; a rejection leaves the function before the form
  // is closed.
  await closeSaved("Scadenza creata e inserita nel lavoro dello Studio.");
}

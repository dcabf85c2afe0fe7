/*
 * Imports invoices from XML files or pasted text, for the cycle held in appState.importXmlCycle.
 * The form is drawn for that cycle, and chosenFiles turns its input into entries that are read one
 * by one. submitXmlImport asks for the doubts about each entry, imports those without any, then
 * puts the doubtful ones to the user in a single question. Each result is gathered as an outcome,
 * from which the closing message and, for several files, the final list are made.
 */
import type { Invoice, InvoiceCycle, InvoiceFile } from "../../shared/contracts";
import { largestInvoiceFile } from "../../shared/invoices";
import { ascending } from "../../shared/lists";
import { activeStudioCompanyId } from "../records/active-client";
import { showInvoice } from "../records/invoices";
import { appState } from "../records/state";
import { failureMessage, telvara } from "../shell/bridge";
import { readFileAsDataUrl } from "../shell/files";
import { closeSaved, typedTexts } from "../shell/forms";
import type { Arguments } from "../shell/registry";
import { confirmed, field, formFoot, tabs, told, WrongField, workThrough } from "../ui/components";
import { html, type Markup } from "../ui/html";

interface Texts {
  title: string;
  heading: string;
  purpose: string;
  placeholder: string;
  submit: string;
}

/**
 * Keyed by InvoiceCycle, so the compiler demands the full wording for each cycle.
 */
const texts: Record<InvoiceCycle, Texts> = {
  attiva: {
    title: "Import fattura attiva XML",
    heading: "IMPORT XML ATTIVO",
    purpose: "Carica una fattura o nota gia emessa fuori da Telvara e aggancia automaticamente il cliente.",
    placeholder: "Incolla qui il contenuto XML FatturaPA attivo gia emesso",
    submit: "Importa XML attivo",
  },
  passiva: {
    title: "Import fattura passiva XML",
    heading: "IMPORT XML PASSIVO",
    purpose: "Carica una fattura ricevuta dal fornitore e crea o aggancia automaticamente l'anagrafica fornitore.",
    placeholder: "Incolla qui il contenuto XML FatturaPA ricevuto dal fornitore",
    submit: "Importa XML passivo",
  },
};

export function importModalTitle(): string {
  return texts[appState.importXmlCycle].title;
}

export function openXmlImport({ importCycle }: Arguments): void {
  // Without an importCycle the last chosen cycle stays.
  if (importCycle) chooseImportCycle(importCycle);
}

export function chooseImportCycle(cycle: string): void {
  // Any text other than "attiva" becomes "passiva", so the state holds a valid cycle whatever the
  // attribute says.
  appState.importXmlCycle = cycle === "attiva" ? "attiva" : "passiva";
}

export function renderImportXmlForm(): Markup {
  const cycle = appState.importXmlCycle;
  const { heading, purpose, placeholder, submit } = texts[cycle];
  return html`
    <form id="import-xml" class="form" data-form="import-xml">
      ${tabs(
        "Tipo XML da importare",
        { attiva: "XML attivo", passiva: "XML passivo" },
        cycle,
        (other) => html`data-import-xml-cycle="${other}"`,
      )}
      <div class="notice"><p><strong>${heading}</strong> ${purpose}</p></div>
      ${field(
        {
          label: "File XML",
          hint: "Anche firmati (.p7m), e piu di uno alla volta. Oppure incolla il contenuto di uno qui sotto.",
          whole: true,
        },
        html`<input type="file" name="files" accept=".xml,.p7m" multiple>`,
      )}
      <textarea name="xml" rows="14" spellcheck="false" aria-label="Contenuto XML" placeholder="${placeholder}"></textarea>
      ${formFoot(submit)}
    </form>`;
}

/**
 * read is a function so that a file is loaded only when its turn comes, and a failure to read it
 * counts against that file alone.
 */
interface ChosenFile {
  name: string;
  read: () => Promise<string>;
}

function chosenFiles(form: HTMLFormElement): ChosenFile[] {
  const pasted = typedTexts(form)("xml");
  const files = [...form.querySelector<HTMLInputElement>('[name="files"]')!.files!];
  // Checked before anything is read or sent: one file over the limit stops the whole submission,
  // and the error points at the files field.
  const tooLarge = files.find(({ size }) => size > largestInvoiceFile);
  if (tooLarge) throw new WrongField(`${tooLarge.name} e troppo grande: lo SDI accetta fatture fino a 5 MB.`, "files");
  const chosen = files.map((file) => ({
    name: file.name,
    // As the bytes that it has: it may be signed, or not written in UTF-8.
    read: async () => (await readFileAsDataUrl(file)).replace(/^.*,/, ""),
  }));
  // Pasted text comes after the files. With neither files nor text an entry with empty content is
  // still made, so the result has at least one element, on which submitXmlImport relies when it
  // takes files[0].
  return pasted || files.length === 0 ? [...chosen, { name: "Testo incollato", read: async () => pasted }] : chosen;
}

/** What became of each file: what it held, with what is to be known of that, or why it wasn't taken. */
interface Outcome {
  name: string;
  imported?: string[];
  remarks?: string[];
  reason?: string;
}

/**
 * Imports each file by itself. One that its user may not mean to import waits until all others are in, so that the same
 * invoice in two files is noticed as well.
 */
export async function submitXmlImport(form: HTMLFormElement): Promise<void> {
  const files = chosenFiles(form);
  // Fixed before the first await, so switching tab or client during a long import doesn't send the
  // remaining files elsewhere.
  const [cycle, companyId] = [appState.importXmlCycle, activeStudioCompanyId()];
  const invoices: Invoice[] = [];
  const outcomes: Outcome[] = [];
  const doubtful: { name: string; request: InvoiceFile; doubts: string[] }[] = [];

  const take = async (name: string, request: InvoiceFile, confirmedDoubts: string[] = []) => {
    // The outcome is recorded only after the command has succeeded; a failure leaves invoices and
    // outcomes as they were.
    const invoice = await telvara.command("invoice.importXml", { ...request, confirmedDoubts });
    invoices.push(invoice);
    const { imported, remarks } = invoice;
    outcomes.push({ name, imported, remarks });
  };
  const consider = async ({ name, read }: ChosenFile) => {
    const request = { xml: await read(), cycle, companyId };
    // Asked before importing. The request is kept with its doubts, so a confirmed file needn't be
    // read a second time.
    const doubts = await telvara.query("invoice.importDoubts", request);
    if (doubts.length > 0) doubtful.push({ name, request, doubts });
    else await take(name, request);
  };
  // A single file lets its failure reach the caller of submitXmlImport. Among several, a failure
  // becomes that file's outcome and the others go on.
  const noting = (work: () => Promise<void>, name: string) =>
    files.length === 1 ? work() : work().catch((failure) => void outcomes.push({ name, reason: reasonOf(failure) }));

  // How many files were dealt with. It starts at 1 for the single file; for several, workThrough
  // reports it, as the user may stop early.
  let reached = 1;
  if (files.length === 1) await consider(files[0]!);
  else reached = await workThrough("Importazione dei file", files, (file) => noting(() => consider(file), file.name));

  // One answer holds for all doubtful files. If confirmed, each goes in with the very doubts that
  // were shown; if not, those doubts become the reason why it wasn't imported.
  const anyway = doubtful.length > 0 && (await confirmedDoubts(doubtful));
  for (const { name, request, doubts } of doubtful) {
    if (anyway) await noting(() => take(name, request, doubts), name);
    else outcomes.push({ name, reason: doubts.join(" ") });
  }
  // Stopping after 3 of 5 files leaves reached at 3, and the last two are listed as not imported.
  const unread = files.slice(reached);
  outcomes.push(...unread.map(({ name }) => ({ name, reason: "Non importato: ti sei fermato prima." })));

  const [first] = invoices;
  // The form closes only if something was imported, and the first invoice is then the one shown.
  // Otherwise it stays open with what the user entered.
  if (first) {
    showInvoice(first.id, first.cycle === "attiva" ? "active" : "passive");
    await closeSaved(summary(outcomes));
  }
  // A single file needs no list: its success is in the summary, its refusal was the user's own
  // answer, and its failure has been thrown.
  if (files.length > 1) await tellOutcomes(outcomes);
}

/** Whoever has signed out meanwhile is told so by the page itself. */
function reasonOf(failure: unknown): string {
  const message = failureMessage(failure);
  // Thrown again from within the catch in noting, so it isn't listed as the outcome of a file.
  if (message === undefined) throw failure;
  return message;
}

function confirmedDoubts(doubtful: { name: string; doubts: string[] }[]): Promise<boolean> {
  return confirmed({
    question: doubtful.length === 1 ? "Importare lo stesso questo file?" : "Importare lo stesso questi file?",
    text: doubtful.map(({ name, doubts }) => html`<strong>${name}</strong> ${doubts.join(" ")}<br>`),
    yes: "Importa lo stesso",
    no: "Non importare",
    proposes: "no",
  });
}

function summary(outcomes: Outcome[]): string {
  // One file can hold several invoices, so names are counted rather than files; outcomes without
  // imported add none.
  const names = outcomes.flatMap(({ imported = [] }) => imported);
  if (names.length === 1) return [`${names[0]} importata.`, ...(outcomes[0]?.remarks ?? [])].join(" ");
  // Up to five names are written out; six or more give only the number.
  return `${names.length} documenti importati${names.length <= 5 ? `: ${names.join(", ")}` : ""}.`;
}

/** What wasn't imported stands first. */
function tellOutcomes(outcomes: Outcome[]): Promise<void> {
  // Failed files get 0 and imported ones 1, so ascending order puts the failures on top. toSorted
  // works on a copy and leaves outcomes as it was.
  const inOrder = outcomes.toSorted(ascending(({ reason }) => (reason === undefined ? 1 : 0)));
  // Counts files, not invoices: two failures among five outcomes give "2 di 5 file non importati".
  const missing = outcomes.filter(({ reason }) => reason !== undefined).length;
  return told({
    title: missing > 0 ? `${missing} di ${outcomes.length} file non importati` : "Tutti i file sono importati",
    content: html`
      <ul class="outcomes">
        ${inOrder.map(({ name, imported, remarks = [], reason }) => html`<li><strong>${name}</strong> ${reason ?? [`Importato: ${imported?.join(", ")}.`, ...remarks].join(" ")}</li>`)}
      </ul>`,
    close: "Chiudi",
  });
}

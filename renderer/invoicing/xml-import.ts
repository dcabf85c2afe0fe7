import type { InvoiceCycle } from "../../shared/contracts";
import { documentName } from "../../shared/invoices";
import { activeStudioCompanyId } from "../records/active-client";
import { showInvoice } from "../records/invoices";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { closeSaved, typedTexts } from "../shell/forms";
import type { Arguments } from "../shell/registry";
import { field, formFoot, tabs } from "../ui/components";
import { html, type Markup } from "../ui/html";

interface Texts {
  title: string;
  heading: string;
  purpose: string;
  placeholder: string;
  submit: string;
}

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
  if (importCycle) chooseImportCycle(importCycle);
}

export function chooseImportCycle(cycle: string): void {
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
        { label: "File XML", hint: "Oppure incolla il suo contenuto qui sotto.", whole: true },
        html`<input type="file" accept=".xml,.p7m" data-import-xml-file>`,
      )}
      <textarea name="xml" rows="14" spellcheck="false" aria-label="Contenuto XML" placeholder="${placeholder}"></textarea>
      ${formFoot(submit)}
    </form>`;
}

/** Puts the content of a chosen file where it would be pasted. */
export async function readXmlFile(_path: string, chooser: HTMLElement): Promise<void> {
  const file = (chooser as HTMLInputElement).files?.[0];
  const content = chooser.closest("form")?.querySelector("textarea");
  if (file && content) content.value = decodeXml(await file.arrayBuffer());
}

/** The text of an XML file in the encoding that it declares: not every program writes UTF-8. */
export function decodeXml(bytes: ArrayBuffer): string {
  const head = new TextDecoder("latin1").decode(bytes.slice(0, 200));
  const [, declared = "utf-8"] = /<\?xml[^>]*\sencoding=["']([\w.:-]+)["']/.exec(head) ?? [];
  try {
    return new TextDecoder(declared).decode(bytes);
  } catch {
    return new TextDecoder().decode(bytes);
  }
}

export async function submitXmlImport(form: HTMLFormElement): Promise<void> {
  const cycle = appState.importXmlCycle;
  const invoice = await telvara.command("invoice.importXml", {
    xml: typedTexts(form)("xml"),
    cycle,
    companyId: activeStudioCompanyId(),
  });
  showInvoice(invoice.id, cycle === "attiva" ? "active" : "passive");
  await closeSaved(`Fattura ${documentName(invoice)} importata.`);
}

import { readFileAsDataUrl } from "../shell/files";
import { html, type Markup } from "../ui/html";

const largestLogo = 512 * 1024;

/** Why a picture cannot be the logo; nothing when it can. */
export function logoRefusal({ type, size }: Pick<File, "type" | "size">): string | undefined {
  if (type !== "image/png" && type !== "image/jpeg") return "Logo supportato: PNG o JPG.";
  if (size > largestLogo) return "Logo troppo grande. Usa un file entro 512 KB.";
  return undefined;
}

async function readLogoFile(file: File): Promise<string> {
  const refusal = logoRefusal(file);
  if (refusal) throw new Error(refusal);
  return readFileAsDataUrl(file).catch(() => {
    throw new Error("Impossibile leggere il logo.");
  });
}

/** The picture that has been chosen and not yet saved. */
export function chosenLogo(form: HTMLFormElement): File | undefined {
  return form.querySelector<HTMLInputElement>('[name="logoFile"]')?.files?.[0];
}

function removesLogo(form: HTMLFormElement): boolean {
  return new FormData(form).has("removeLogo");
}

/** The logo to save: an empty text removes it, nothing keeps the stored one. */
export async function resolveCompanyLogo(form: HTMLFormElement): Promise<string | undefined> {
  if (removesLogo(form)) return "";
  const file = chosenLogo(form);
  return file && readLogoFile(file);
}

export function renderLogo(address: string | undefined): Markup {
  return address ? html`<img src="${address}" alt="Logo azienda">` : html`<span>Nessun logo</span>`;
}

/** Shows the logo as a save would leave it. */
export function previewCompanyLogo(form: HTMLFormElement, stored: string | undefined): Markup {
  if (removesLogo(form)) return renderLogo(undefined);
  const file = chosenLogo(form);
  return renderLogo(file && !logoRefusal(file) ? URL.createObjectURL(file) : stored);
}

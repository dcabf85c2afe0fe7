import { picture, readFileAsDataUrl } from "../shell/files";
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
  const read = file.type === "image/png" ? drawnAnew : readFileAsDataUrl;
  return read(file).catch(() => {
    throw new Error("Impossibile leggere il logo.");
  });
}

/** Wide enough for any document. */
const widest = 1200;

/**
 * Documents show one kind of PNG, not those with few colours, fine ones or interlaced rows: whatever was chosen is drawn
 * as that one, smaller if need be.
 */
async function drawnAnew(file: File): Promise<string> {
  const picture = await createImageBitmap(file);
  const canvas = document.createElement("canvas");
  let address = "";
  for (let width = Math.min(widest, picture.width); !address || address.length > (largestLogo * 4) / 3; width /= 2) {
    canvas.width = Math.ceil(width);
    canvas.height = Math.ceil((picture.height * width) / picture.width);
    canvas.getContext("2d")!.drawImage(picture, 0, 0, canvas.width, canvas.height);
    address = canvas.toDataURL("image/png");
  }
  return address;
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
  return address ? picture(address, "Logo azienda") : html`<span>Nessun logo</span>`;
}

/** Shows the logo as a save would leave it. */
export function previewCompanyLogo(form: HTMLFormElement, stored: string | undefined): Markup {
  if (removesLogo(form)) return renderLogo(undefined);
  const file = chosenLogo(form);
  return renderLogo(file && !logoRefusal(file) ? URL.createObjectURL(file) : stored);
}

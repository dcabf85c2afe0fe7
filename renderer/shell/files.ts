import { largestAttachment } from "../../shared/cash";
import { type FileAttachment, storedFile } from "../../shared/contracts";
import { remembered } from "../../shared/remember";
import { appState } from "../records/state";
import { WrongField } from "../ui/components";
import { formatAttachmentSize } from "../ui/format";
import { type Content, html, type Markup } from "../ui/html";
import { failureMessage, telvara } from "./bridge";

/** A chosen file as a data URL. */
export function readFileAsDataUrl(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result ?? ""));
    reader.onerror = () => reject(new Error("Impossibile leggere il file allegato."));
    reader.readAsDataURL(file);
  });
}

/** What was chosen in a form's field "attachmentFile"; nothing without a choice. */
export async function readAttachment(form: HTMLFormElement): Promise<FileAttachment> {
  const [file] = form.querySelector<HTMLInputElement>('[name="attachmentFile"]')!.files!;
  if (!file) return {};
  if (file.size > largestAttachment) throw new WrongField("Allegato troppo grande: limite 5 MB.", "attachmentFile");
  return {
    attachmentName: file.name,
    attachmentMimeType: file.type,
    attachmentSize: file.size,
    attachmentDataUrl: file.size > 0 ? await readFileAsDataUrl(file) : undefined,
  };
}

// Files of the archive: the records tell only that there is one

/** The pictures that a session has seen, each with its address once it is there. */
const pictures = remembered((_session: object, file: string) => {
  const picture: { address?: string } = {};
  void fetchPicture(file, picture).catch((failure) => failureMessage(failure) && console.warn(failure));
  return picture;
});

async function storedContent(file: string): Promise<Blob> {
  const [head = "", content = ""] = (await telvara.query("file.content", { file })).split(",");
  const bytes = Uint8Array.from(atob(content), (byte) => byte.charCodeAt(0));
  return new Blob([bytes], { type: head.replace(/^data:|;.*$/g, "") });
}

async function fetchPicture(file: string, picture: { address?: string }): Promise<void> {
  picture.address = URL.createObjectURL(await storedContent(file));
  const places = document.querySelectorAll<HTMLImageElement>(`img[data-picture="${CSS.escape(file)}"]`);
  for (const place of places) place.src = picture.address;
}

/** A picture that a record carries, or one that has just been chosen. */
export function picture(file: string, description: string): Markup {
  const { session } = appState;
  const address = file.startsWith(storedFile) && session ? pictures(session, file).address : file;
  return html`<img ${address && html`src="${address}"`} data-picture="${file}" alt="${description}">`;
}

/** The name of a file and its size, as far as they are known. */
export function attachmentLabel({ attachmentName, attachmentSize }: FileAttachment): string | undefined {
  return (
    attachmentName &&
    [attachmentName, attachmentSize && formatAttachmentSize(attachmentSize)].filter(Boolean).join(" - ")
  );
}

/** The file of a record by its name, which saves it. Old records may hold the name alone. */
export function renderAttachmentLink(attachment: FileAttachment): Content {
  const { attachmentDataUrl: file, attachmentName: name } = attachment;
  const label = attachmentLabel(attachment);
  if (!file) return label;
  return html`<button type="button" class="link-button" data-action="save-file" data-file="${file}" data-name="${name}" title="Scarica ${name ?? "allegato"}">${label ?? "Scarica allegato"}</button>`;
}

export function renderAttachmentButton({ attachmentDataUrl: file, attachmentName: name }: FileAttachment): Content {
  return (
    file &&
    html`<button type="button" class="button" data-action="save-file" data-file="${file}" data-name="${name}">Scarica allegato</button>`
  );
}

/** Saves a file that a record carries among the user's downloads. */
export async function saveFile(file: string, name: string): Promise<void> {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(await storedContent(file));
  link.download = name;
  link.click();
  URL.revokeObjectURL(link.href);
}

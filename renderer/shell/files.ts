/** A chosen file as a data URL. */
export function readFileAsDataUrl(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result ?? ""));
    reader.onerror = () => reject(new Error("Impossibile leggere il file allegato."));
    reader.readAsDataURL(file);
  });
}

/** The identity of something made in the page, such as "check-<uuid>". */
export function newLocalId(prefix: string): string {
  return `${prefix}-${crypto.randomUUID()}`;
}

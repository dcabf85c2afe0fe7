import type { PreloginSupportPayload } from "./contracts";
import { isMailAddress } from "./text";

/** Who can help whoever is locked out of an archive that no central server keeps. */
export const lockedOutAdvice =
  "Solo un amministratore di questo archivio può darti una nuova password. Se non ne resta nessuno che possa entrare, si riparte da un'esportazione dei dati.";

/** A secret with its value. Merely to mention a password is fine. */
const secretPattern = /\b(password|passwd|pin|otp|token|api[ _-]?key|codice\s+di\s+recupero)\s*[:=]\s*\S/i;

function oneLine(text: string): string {
  return text.trim().replace(/\s+/g, " ");
}

/** Tidies a request for help from the sign-in screen, or says what is wrong with it. */
export function normalizePreloginSupportPayload({
  website,
  ...typed
}: PreloginSupportPayload): Omit<PreloginSupportPayload, "website"> {
  if (website.trim()) throw new Error("Richiesta non valida.");
  const name = oneLine(typed.name);
  const email = typed.email.trim().toLowerCase();
  const subject = oneLine(typed.subject);
  const message = typed.message.trim();
  const rules: [kept: boolean, refusal: string][] = [
    [hasLength(name, 2, 80), "Inserisci un nome valido, da 2 a 80 caratteri."],
    [email.length <= 160 && isMailAddress(email), "Inserisci un indirizzo email valido."],
    [hasLength(subject, 5, 120), "Inserisci un oggetto da 5 a 120 caratteri."],
    [hasLength(message, 10, 2000), "Descrivi il problema usando da 10 a 2.000 caratteri."],
    [
      !secretPattern.test(`${subject}\n${message}`),
      "Non inserire password, PIN, codici temporanei, token o chiavi API nella richiesta.",
    ],
  ];
  const broken = rules.find(([kept]) => !kept);
  if (broken) throw new Error(broken[1]);
  return { name, email, subject, message };
}

function hasLength({ length }: string, least: number, most: number): boolean {
  return length >= least && length <= most;
}

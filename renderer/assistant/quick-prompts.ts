/*
 * Holds the ready questions that the assistant's view offers as buttons, chosen by the work
 * profile of the user. The record type requires an entry for each profile, so a new one cannot be
 * left without questions.
 */
import type { WorkProfile } from "../../shared/contracts";

/**
 * The label is all that the button shows. The question is its tooltip and is sent word for word.
 */
interface QuickPrompt {
  label: string;
  question: string;
}

/**
 * Two profiles below share this very array, so a change here reaches both.
 */
const common: QuickPrompt[] = [
  { label: "Priorita oggi", question: "Cosa devo fare oggi?" },
  { label: "Fatture non inviate", question: "Ho fatture non ancora inviate?" },
  { label: "Margine", question: "Com'e il margine del mese?" },
  { label: "IVA stimata", question: "Quanta IVA stimata ho?" },
];

/** Questions that are one click away, by what their user does. */
export const quickPrompts: Record<WorkProfile, QuickPrompt[]> = {
  commercialista: [
    { label: "Coda rossi", question: "Mostrami solo i casi rossi da validare." },
    {
      label: "Radar normativo",
      question: "Quali impatti del Radar normativo devo prendere in carico per il cliente attivo?",
    },
    {
      label: "Chiusura periodo",
      question: "Posso chiudere il periodo del cliente attivo? Indicami blocchi ed evidenze mancanti.",
    },
    { label: "Nota cliente", question: "Prepara una nota breve da inviare al cliente." },
  ],
  contabile: [
    { label: "Da registrare", question: "Quali documenti devo registrare ora?" },
    { label: "Quadratura", question: "La prima nota quadra?" },
    { label: "IVA periodo", question: "Controlla IVA e liquidazione del periodo." },
    {
      label: "Chiusura",
      question: "Quali controlli contabili impediscono la chiusura del periodo?",
    },
  ],
  amministratore: common,
  cliente: common,
};

export interface ReleaseNote {
  version: string;
  title: string;
  items: string[];
}

export const releaseNotes: readonly ReleaseNote[] = Array.from({ length: 104 }, (_, i) => ({
  version: `1.0.${40 - i}`,
  title: "Prova",
  items: ["Una frase che dice che cosa fa l'applicazione oggi.", "Un'altra."],
}));

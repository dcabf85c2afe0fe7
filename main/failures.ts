/** What the system's codes mean. */
const systemFailures: Record<string, string> = {
  ENOSPC: "disco pieno",
  EBUSY: "file in uso da un altro programma",
  EPERM: "file protetto o in uso da un altro programma",
  EACCES: "file protetto o in uso da un altro programma",
  ENOTFOUND: "server non trovato",
  EAI_AGAIN: "server non trovato",
  ECONNREFUSED: "connessione rifiutata",
  ECONNRESET: "connessione interrotta",
  ETIMEDOUT: "il server non risponde",
  EHOSTUNREACH: "rete non raggiungibile",
  ENETUNREACH: "rete non raggiungibile",
};

/** A failure in words. Those of the network keep their reason below, or one for each address that was tried. */
export function failureReason(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure);
  if (failure.name === "TimeoutError") return "tempo massimo di attesa superato";
  const reason = failure instanceof AggregateError ? failure.errors[0] : failure.cause;
  if (reason) return failureReason(reason);
  const known = "code" in failure && systemFailures[String(failure.code)];
  return known ? `${known} (${failure.message})` : failure.message;
}

/** A text from outside as it may be shown and stored: whoever was sent a secret may repeat it. */
export function withoutSecrets(text: string, ...secrets: string[]): string {
  return secrets.filter(Boolean).reduce((safe, secret) => safe.replaceAll(secret, "***"), text);
}

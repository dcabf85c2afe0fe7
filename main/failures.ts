/** What the system's codes mean. */
const systemFailures: Record<string, string> = {
  ENOSPC: "disco pieno",
  EROFS: "disco di sola lettura",
  EBUSY: "file in uso da un altro programma",
  EPERM: "file protetto o in uso da un altro programma",
  EACCES: "file protetto o in uso da un altro programma",
  ENOTFOUND: "server non trovato",
  EAI_AGAIN: "server non trovato",
  ECONNREFUSED: "connessione rifiutata",
  ECONNRESET: "connessione interrotta",
  ECONNABORTED: "connessione interrotta",
  EPIPE: "connessione interrotta",
  UND_ERR_SOCKET: "connessione interrotta",
  ETIMEDOUT: "il server non risponde",
  UND_ERR_CONNECT_TIMEOUT: "il server non risponde",
  UND_ERR_HEADERS_TIMEOUT: "il server non risponde",
  UND_ERR_BODY_TIMEOUT: "il server non risponde",
  EHOSTUNREACH: "rete non raggiungibile",
  ENETUNREACH: "rete non raggiungibile",
  UND_ERR_ABORTED: "connessione rifiutata dal proxy",
  CERT_NOT_YET_VALID: "controlla data e ora di questo computer, che non sono quelle del server",
  CERT_HAS_EXPIRED: "controlla data e ora di questo computer: se sono giuste, il certificato del server è scaduto",
};

/** A failure in words. Those of the network keep their reason below, or one for each address that was tried. */
export function failureReason(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure);
  if (failure.name === "TimeoutError") return "tempo massimo di attesa superato";
  const reason = failure instanceof AggregateError ? failure.errors[0] : failure.cause;
  if (reason) return failureReason(reason);
  const code = "code" in failure ? String(failure.code) : "";
  const known = systemFailures[code];
  if (!known) return failure.message;
  // The system names the file or the address; others only say the same in English.
  return failure.message.includes(code) ? `${known} (${failure.message})` : known;
}

/** What a mistake of the program, the language or the system throws. Refusals of our own are plain errors or have names. */
const faults = [TypeError, RangeError, ReferenceError, SyntaxError, URIError];

function isOwnRefusal(failure: unknown): failure is Error {
  return failure instanceof Error && !("code" in failure) && !faults.some((fault) => failure instanceof fault);
}

/** What the user is told of a failure: a refusal in its own words, anything else in one sentence that he understands. */
export function refusalOf(failure: unknown): Error {
  if (isOwnRefusal(failure)) return failure;
  const reason = failure instanceof Error && "code" in failure && systemFailures[String(failure.code)];
  const happened = reason ? `Operazione non riuscita: ${reason}.` : "Operazione non riuscita per un errore di Telvara.";
  return new Error(
    `${happened} Controlla i dati inseriti e riprova: se si ripete, comunica all'assistenza data e ora del tentativo.`,
    { cause: failure },
  );
}

/** A text from outside as it may be shown and stored: whoever was sent a secret may repeat it. */
export function withoutSecrets(text: string, ...secrets: string[]): string {
  return secrets.filter(Boolean).reduce((safe, secret) => safe.replaceAll(secret, "***"), text);
}

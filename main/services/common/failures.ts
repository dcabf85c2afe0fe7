/** A failure in words. Those of the network keep their reason below, or one for each address that was tried. */
export function failureReason(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure);
  if (failure.name === "TimeoutError") return "tempo massimo di attesa superato";
  const reason = failure instanceof AggregateError ? failure.errors[0] : failure.cause;
  return reason ? failureReason(reason) : failure.message;
}

/** A text from outside as it may be shown and stored: whoever was sent a secret may repeat it. */
export function withoutSecrets(text: string, ...secrets: string[]): string {
  return secrets.filter(Boolean).reduce((safe, secret) => safe.replaceAll(secret, "***"), text);
}

export function formatAttachmentSize(bytes: number | undefined): string {
  if (!bytes) return "-";
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 * 1024 ? `${Math.round(bytes / 1024)} KB` : `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}

/** A text that must fit into so many characters; a full stop stands for the rest. */
export function truncateLabel(text: string, longest: number): string {
  const label = text.trim().replace(/\s+/g, " ");
  return label.length <= longest ? label : `${label.slice(0, Math.max(1, longest - 1))}.`;
}

/** "mario de rossi" as "MD". */
export function personInitials(name: string): string {
  const words = name.trim().split(/\s+/).filter(Boolean);
  const initials = words.slice(0, 2).map((word) => word[0]!.toUpperCase());
  return initials.join("") || "?";
}

/** "da_verificare" as "da verificare". */
export function humanizeCode(code: string): string {
  return code.replaceAll("_", " ");
}

const externalSchemes = ["https:", "mailto:"];

/** Addresses that a link of the page may hand to the system. */
export function isAllowedExternalUrl(value: string): boolean {
  return URL.canParse(value) && externalSchemes.includes(new URL(value).protocol);
}

export function safeOrigin(value: string): string | undefined {
  return URL.canParse(value) ? new URL(value).origin : undefined;
}

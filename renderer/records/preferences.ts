const storageKeys = {
  theme: "telvara.uiTheme",
  sidebar: "telvara.sidebarCollapsed",
  email: "telvara.rememberedLoginEmail",
};

/** The page works without its storage; then it only forgets the user's preferences. */
function readStored(key: string): string {
  try {
    return localStorage.getItem(key) ?? "";
  } catch {
    return "";
  }
}

function store(key: string, value: string | undefined): void {
  try {
    if (value === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  } catch {
    // Nothing depends on it.
  }
}

export function readStoredTheme(): "light" | "dark" {
  return readStored(storageKeys.theme) === "dark" ? "dark" : "light";
}

export function storeTheme(theme: "light" | "dark"): void {
  store(storageKeys.theme, theme);
}

export function readStoredSidebarCollapsed(): boolean {
  return readStored(storageKeys.sidebar) === "1";
}

export function storeSidebarCollapsed(collapsed: boolean): void {
  store(storageKeys.sidebar, collapsed ? "1" : "0");
}

export function readRememberedLoginEmail(): string {
  return readStored(storageKeys.email).trim();
}

/** Without an address, forgets the last one. */
export function rememberLoginEmail(email: string | undefined): void {
  store(storageKeys.email, email);
}

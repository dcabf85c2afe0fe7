/*
 * Calls native Windows functions through koffi for encryption, opening files, message boxes, proxy
 * lookup and error texts. The libraries are loaded once, and the exported functions wait for that
 * shared promise before they call into them. Results come back through structs that the native
 * side fills in; their memory is copied into JavaScript values and then released with the function
 * that fits its allocator. Most failures become an Error with the system's own text, while the
 * proxy functions answer undefined instead.
 */
import { promisify } from "node:util";

// What Windows does for the application, called in its own libraries: a PowerShell process takes most of a second.

async function loadLibraries() {
  // Imported here and not at the top, so that other platforms can import this module without
  // loading koffi or looking for a DLL.
  const { default: koffi } = await import("koffi");
  const crypt32 = koffi.load("crypt32.dll");
  const kernel32 = koffi.load("kernel32.dll");
  const ole32 = koffi.load("ole32.dll");
  const shell32 = koffi.load("shell32.dll");
  const user32 = koffi.load("user32.dll");
  const winhttp = koffi.load("winhttp.dll");

  // The prototypes below refer to these structs by name, so they must be declared first. Order and
  // width of the fields have to match the native layout, or Windows would read and write at wrong
  // offsets.
  koffi.struct("DATA_BLOB", { cbData: "uint32_t", pbData: "uint8_t *" });
  // The texts are declared as plain pointers so that koffi doesn't turn them into strings:
  // takeText needs the pointer itself to free the memory.
  koffi.struct("PROXY_SETTING", { detects: "int32_t", script: "void *", proxy: "void *", exceptions: "void *" });
  koffi.struct("PROXY_SEARCH", {
    flags: "uint32_t",
    detection: "uint32_t",
    script: "const char16_t *",
    reserved: "void *",
    reserved2: "uint32_t",
    logsOn: "int32_t",
  });
  koffi.struct("PROXY_FOUND", { access: "uint32_t", proxy: "void *", exceptions: "void *" });
  const cryptArguments =
    "const DATA_BLOB *data, void *name, void *entropy, void *reserved, void *prompt, uint32_t flags, _Out_ DATA_BLOB *result";
  const initializeCom = ole32.func("int32_t __stdcall CoInitializeEx(void *reserved, uint32_t model)");
  const singleThreaded = 2;
  // The shell functions may rely on COM, which is initialized per thread. They are called
  // synchronously later, hence on this same thread.
  initializeCom(null, singleThreaded);

  // For the texts that WinHTTP allocates. The encryption results come from another allocator and
  // go back through LocalFree, so the two must not be swapped.
  const freeGlobal = kernel32.func("void * __stdcall GlobalFree(void *memory)");

  return {
    // Buffer.from copies the decoded bytes, so the result stays valid after the native memory has
    // been freed.
    bytesAt: (place: unknown, length: number) => Buffer.from(koffi.decode(place, koffi.array("uint8_t", length))),
    protect: crypt32.func(`bool __stdcall CryptProtectData(${cryptArguments})`),
    unprotect: crypt32.func(`bool __stdcall CryptUnprotectData(${cryptArguments})`),
    free: kernel32.func("void * __stdcall LocalFree(void *memory)"),
    lastError: kernel32.func("uint32_t __stdcall GetLastError()"),
    formatMessage: kernel32.func(
      "uint32_t __stdcall FormatMessageW(uint32_t flags, void *source, uint32_t code, uint32_t language, _Out_ uint8_t *text, uint32_t size, void *inserts)",
    ),
    execute: shell32.func(
      "intptr_t __stdcall ShellExecuteW(void *window, const char16_t *verb, const char16_t *file, const char16_t *parameters, const char16_t *folder, int show)",
    ),
    findItem: shell32.func("void * __stdcall ILCreateFromPathW(const char16_t *path)"),
    freeItem: shell32.func("void __stdcall ILFree(void *item)"),
    selectItem: shell32.func(
      "int32_t __stdcall SHOpenFolderAndSelectItems(void *item, uint32_t count, void *others, uint32_t flags)",
    ),
    /** A text that Windows has made for us; nothing for none. */
    takeText(place: unknown): string {
      if (!place) return "";
      // A length of -1 reads up to the terminating zero. The text must be decoded before its
      // memory is freed, and the pointer is of no use afterwards.
      const text: string = koffi.decode(place, "char16_t", -1);
      freeGlobal(place);
      return text;
    },
    readProxySetting: winhttp.func(
      "bool __stdcall WinHttpGetIEProxyConfigForCurrentUser(_Out_ PROXY_SETTING *setting)",
    ),
    openWebSession: winhttp.func(
      "void * __stdcall WinHttpOpen(const char16_t *agent, uint32_t access, void *proxy, void *exceptions, uint32_t flags)",
    ),
    searchProxy: winhttp.func(
      "bool __stdcall WinHttpGetProxyForUrl(void *session, const char16_t *address, PROXY_SEARCH *search, _Out_ PROXY_FOUND *found)",
    ),
    closeWebSession: winhttp.func("bool __stdcall WinHttpCloseHandle(void *session)"),
    showMessage: user32.func(
      "int __stdcall MessageBoxW(void *window, const char16_t *text, const char16_t *title, uint32_t look)",
    ),
  };
}

type Windows = Awaited<ReturnType<typeof loadLibraries>>;
let libraries: Promise<Windows> | undefined;

/** Loaded when something is first asked of them. */
function windows(): Promise<Windows> {
  // The promise is stored before loading has finished, so calls that arrive meanwhile share it and
  // the structs are not declared twice.
  libraries ??= loadLibraries();
  return libraries;
}

/** Encrypts data so that only the same Windows user can read them again. */
export function protectForUser(data: Buffer): Promise<Buffer> {
  return crypt("protect", data);
}

/**
 * Undoes protectForUser. It rejects when Windows can't decrypt the data, for instance because
 * another user encrypted them.
 */
export function unprotectForUser(data: Buffer): Promise<Buffer> {
  return crypt("unprotect", data);
}

async function crypt(operation: "protect" | "unprotect", data: Buffer): Promise<Buffer> {
  const system = await windows();
  const result = { cbData: 0, pbData: null };
  // Makes the call fail where Windows would otherwise have to show a prompt.
  const withoutQuestions = 1;
  const source = { cbData: data.length, pbData: data };
  if (!system[operation](source, null, null, null, null, withoutQuestions, result)) {
    // The error code belongs to the thread's latest call, so it is read before any other function
    // is called.
    throw failure(system, system.lastError());
  }
  const bytes = system.bytesAt(result.pbData, result.cbData);
  // Windows allocated the result and leaves it to the caller to free it, which has to wait until
  // bytesAt has made its copy.
  system.free(result.pbData);
  return bytes;
}

/** Opens a file or an address as a double click on it would. */
export async function openAsUser(target: string): Promise<void> {
  const system = await windows();
  // ShellExecuteW reports success with a value above 32. So 42 passes, 2 is turned into the
  // system's text for that code, and 31 gets a message of its own; it must be tested first, since
  // it is below the limit too.
  const [normalWindow, lastFailure, noProgram] = [1, 32, 31];
  const code = system.execute(null, null, target, null, null, normalWindow);
  if (code === noProgram) throw new Error("Windows non ha un programma per aprirlo.");
  if (code <= lastFailure) throw failure(system, code);
}

export async function selectInExplorer(path: string): Promise<void> {
  const system = await windows();
  const item = system.findItem(path);
  if (!item) throw new Error(`Il percorso ${path} non esiste.`);
  // With a count of 0 and no list, the item itself is selected in its parent folder.
  const code = system.selectItem(item, 0, null, 0);
  // Freed before the code is checked, so that a failure doesn't leak it.
  system.freeItem(item);
  if (code < 0) throw failure(system, code);
}

/** Finishes when the user has closed the message. */
export async function showErrorMessage(title: string, message: string): Promise<void> {
  const { showMessage } = await windows();
  const errorInForeground = 0x10010;
  // The async form runs on a worker thread, so the event loop goes on while the message is open.
  // Which button was pressed is not passed on.
  await promisify(showMessage.async)(null, message, title, errorInForeground);
}

export interface ProxySetting {
  /** Windows looks for a script in the network. */
  detects: boolean;
  /**
   * The script's address, or an empty text when none is set.
   */
  script: string;
  proxy: string;
  /**
   * Hosts to be reached without the proxy, in the one text that Windows keeps; namedProxy splits
   * it.
   */
  exceptions: string;
}

export async function readProxySetting(): Promise<ProxySetting | undefined> {
  const system = await windows();
  const setting = { detects: 0, script: null, proxy: null, exceptions: null };
  // Undefined means that the setting could not be read. A setting that names nothing still comes
  // back as an object, with empty texts.
  if (!system.readProxySetting(setting)) return undefined;
  return {
    detects: Boolean(setting.detects),
    script: system.takeText(setting.script),
    proxy: system.takeText(setting.proxy),
    exceptions: system.takeText(setting.exceptions),
  };
}

/** What the office's script says, an empty text for no proxy; nothing when there is no script to be had. */
export async function askProxyScript(address: string, script: string): Promise<string | undefined> {
  const system = await windows();
  const withoutProxy = 1;
  const session = system.openWebSession("Telvara", withoutProxy, null, null, 0);
  if (!session) return undefined;
  const [detect, useScript, anywhere] = [1, 2, 3];
  // A script address takes precedence: detection in the network is asked for only when it is
  // empty.
  const search = {
    ...(script ? { flags: useScript, detection: 0, script } : { flags: detect, detection: anywhere, script: null }),
    ...{ reserved: null, reserved2: 0, logsOn: 1 },
  };
  const found = { access: 0, proxy: null, exceptions: null };
  // The search may wait for the network, so it runs off the main thread. A caller that stops
  // waiting doesn't cancel it; the session is closed when it ends.
  const isFound = await promisify(system.searchProxy.async)(session, address, search, found);
  // Closed before the outcome is looked at, so that a search without a result releases it too.
  system.closeWebSession(session);
  if (!isFound) return undefined;
  // Nobody uses this text, but taking it frees its memory.
  system.takeText(found.exceptions);
  return system.takeText(found.proxy);
}

/** What Windows says about one of its error codes, in the user's language. */
function failure({ formatMessage }: Windows, code: number): Error {
  const text = Buffer.alloc(1024);
  const systemTextWithoutInserts = 0x1200;
  // The size is given in UTF-16 units, 512 for these 1024 bytes, and so is the returned length: 20
  // units are read back as 40 bytes.
  const length = formatMessage(systemTextWithoutInserts, null, code, 0, text, text.length / 2, null);
  const message = text.toString("utf16le", 0, length * 2).trim();
  // A code without a system text gives length 0 and thus an empty message, so the error shows the
  // number instead.
  return new Error(message || `Errore ${code} di Windows.`);
}

import type { QueryName } from "../../shared/contracts";
import { isStudioOnlyUser, mayAsk } from "../records/access";
import { activeStudioCompanyId, companyOfBooks } from "../records/active-client";
import { pendingRequiredLegalDocuments } from "../records/legal-documents";
import { appState, awaitField, fieldsRead, ifLoaded, type LoadedField, noData, sources } from "../records/state";
import { followDay } from "../records/state/new-day";
import { failureMessage, telvara } from "./bridge";
import { refreshDetail } from "./detail";
import { registry } from "./registry";
import { renderApp } from "./render";

interface Request {
  query: QueryName;
  payload?: object;
  /** What it is recognised by. */
  key: string;
}

const fields = Object.keys(sources) as LoadedField[];

/** What the frame itself reads: without it there is nothing to show. */
const frameFields: LoadedField[] = ["companies", "users", "roles", "legalDocuments"];

/** How a field is to be filled now; nothing where the session may not ask, or has still to choose what to ask for. */
function requestFor(field: LoadedField): Request | undefined {
  const { query, client, about } = sources[field];
  const companyId = client === "books" ? companyOfBooks()?.id : client && activeStudioCompanyId();
  const needsClient = client === "books" || (client === "required" && isStudioOnlyUser());
  if (!mayAsk(query) || (needsClient && !companyId)) return undefined;
  const more = about?.(appState as never);
  if (about && !more) return undefined;
  const payload = companyId || more ? { ...more, ...(companyId && { companyId }) } : undefined;
  return { query, payload, key: JSON.stringify([query, payload]) };
}

function isFilled(field: LoadedField, { key }: Request): boolean {
  return appState.filledBy[field] === key;
}

/** Takes away what the session may not see, and what tells of another client than the one that is chosen now. */
function clearOutdated(): void {
  for (const field of fields) {
    const request = requestFor(field);
    if (!request) Object.assign(appState, { [field]: noData(field) });
    else if (!isFilled(field, request)) awaitField(appState, field);
  }
}

type Requests = [LoadedField, Request][];

interface Load {
  number: number;
  silent: boolean;
  /** The keys of what it has asked for. */
  asked: Map<LoadedField, string>;
}

/** What a load has still to ask for. The answers to some requests decide on others. */
function openRequests({ asked }: Load): Requests {
  return fields.flatMap((field): Requests => {
    const request = requestFor(field);
    return request && asked.get(field) !== request.key ? [[field, request]] : [];
  });
}

/**
 * What comes next: what the page in sight has been drawn from, then all that is short or only brought up to date. The
 * long lists that are missing follow one by one, first what the page waits for.
 */
function nextRequests(load: Load): Requests {
  const open = openRequests(load);
  const drawn = open.filter(([field, request]) => isFilled(field, request) && fieldsRead.has(field));
  if (drawn.length > 0 && load.asked.size === 0) return drawn;
  const short = open.filter(([field, request]) => !sources[field].long || isFilled(field, request));
  if (short.length > 0) return short;
  const awaited = open.filter(([field]) => document.querySelector(`[data-awaits="${field}"]`));
  return [...awaited, ...open].slice(0, 1);
}

/** The load that has last filled each field. */
const newest = new Map<LoadedField, number>();

/** Takes over all answers at once. A query that fails leaves what was there, and the others' data; gives the reason. */
async function fill(requests: Requests, load: Load): Promise<string | undefined> {
  for (const [field, { key }] of requests) load.asked.set(field, key);
  const answers = await Promise.allSettled(
    requests.map(([, { query, payload }]) => telvara.query(query, payload as never)),
  );
  const failures = answers.flatMap((answer) => (answer.status === "rejected" ? [answer.reason] : []));
  const endOfSession = failures.find((failure) => !failureMessage(failure));
  if (endOfSession) throw endOfSession;
  requests.forEach(([field, request], place) => {
    const answer = answers[place]!;
    // An earlier load may end after a later one, and another client may have been chosen in the meantime.
    const isLate = load.number < (newest.get(field) ?? 0) || requestFor(field)?.key !== request.key;
    if (answer.status === "rejected" || isLate) return;
    newest.set(field, load.number);
    appState.filledBy[field] = request.key;
    Object.assign(appState, { [field]: answer.value ?? noData(field) });
  });
  return failures.length > 0 ? failureMessage(failures[0]) : undefined;
}

/** Brings what the page has chosen or opened into line with the new data. */
function settleData(requests: Requests): void {
  appState.dataLoaded = frameFields.every((field) => appState.filledBy[field]);
  if (!appState.dataLoaded) return;
  clearOutdated();
  if (pendingRequiredLegalDocuments().length > 0) {
    appState.legalNoticeOpen = true;
    appState.demoNoticeOpen = false;
  }
  for (const [field] of requests) ifLoaded(() => registry.loaded[field]?.());
  ifLoaded(refreshDetail);
}

let loadsStarted = 0;
/** What the last load that failed has said. */
let lastFailure: string | undefined;

async function goOn(load: Load, failure?: string): Promise<void> {
  const isFirst = load.asked.size === 0;
  const requests = nextRequests(load);
  const message = (await fill(requests, load)) ?? failure;
  if (message && !load.silent) appState.error = lastFailure = message;
  // What an action has said is not taken back here: the next action does that, or the user.
  else if (isFirst && !message && appState.error === lastFailure) appState.error = undefined;
  if (isFirst && !load.silent) appState.busy = false;
  settleData(requests);
  if (load.number === loadsStarted) appState.loading = openRequests(load).length > 0;
  renderApp();
}

/** Whether others have changed something. Asked a moment ago, the server is asked again only by `force`. */
export async function hasNews(force: boolean): Promise<boolean> {
  const { changed, session } = await telvara.query("sync.refresh", { force });
  if (changed || appState.news) appState.news = session;
  return appState.news !== undefined;
}

/** Without the server, what is here can still be read; gives the reason. */
async function synchronise(): Promise<string | undefined> {
  try {
    await hasNews(true);
  } catch (failure) {
    const message = failureMessage(failure);
    if (!message) throw failure;
    return message;
  }
}

async function loadRest(load: Load): Promise<void> {
  while (appState.loading && load.number === loadsStarted) await goOn(load);
}

/** For what must happen once, or to a record as it is now: whether a colleague was first is known from the newest data. */
export async function loadNews(): Promise<void> {
  if (await hasNews(true)) await loadAppData({ sync: false, silent: true });
}

export interface LoadOptions {
  /** Without it, the newest data of the central server are fetched first. */
  sync?: boolean;
  /** No busy mark, and no message when it fails. */
  silent?: boolean;
  /** Ends when the rest is there, too. */
  whole?: boolean;
}

/**
 * Loads what the session may see, and ends when what the page shows is up to date: that is replaced all at once, and the
 * rest follows. After the sign-in, and when another client is chosen, the long lists come while the page is used. Loads
 * may run side by side: the answers of one that began earlier never replace those of a later one, which also goes on
 * with what is still to come.
 */
export async function loadAppData({ sync = true, silent = false, whole = false }: LoadOptions = {}): Promise<void> {
  // Before the password is changed nothing of the data would be shown.
  if (!appState.session || appState.session.mustChangePassword) {
    appState.busy = false;
    renderApp();
    return;
  }
  followDay();
  loadsStarted += 1;
  const load: Load = { number: loadsStarted, silent, asked: new Map() };
  appState.loading = true;
  if (!silent) {
    appState.busy = true;
    if (appState.dataLoaded) clearOutdated();
    else renderApp();
  }
  // What is there soon needs no word that it is coming.
  const patience = silent ? undefined : setTimeout(renderApp, 100);
  try {
    const failure = sync ? await synchronise() : undefined;
    if (appState.news) Object.assign(appState, { session: appState.news, news: undefined });
    await goOn(load, failure);
    // Hardly anybody waits for the rest. The end of the session stops it.
    const rest = loadRest(load).catch((failure) => failureMessage(failure) && console.error(failure));
    if (whole) await rest;
  } catch (failure) {
    const message = failureMessage(failure);
    if (!message) return;
    appState.loading = false;
    if (!silent) Object.assign(appState, { error: message, busy: false });
    renderApp();
  } finally {
    clearTimeout(patience);
  }
}

import { setTimeout as delay } from "node:timers/promises";
import type { RequestHandler } from "./page-answers";
import { type AppWindow, openWindow, type WindowSettings } from "./window";

/** How long requests under way may keep the process after its window has closed. */
const patienceMs = 15_000;

/** The application lives as long as its one window, and until the requests of the page have come to their end. */
export class ApplicationWindow {
  readonly #settings: WindowSettings;
  readonly #underWay = new Set<Promise<unknown>>();
  #window?: AppWindow;
  #isQuitting = false;

  constructor(settings: WindowSettings) {
    this.#settings = settings;
  }

  async create(handle: RequestHandler): Promise<void> {
    const window = await openWindow(this.#settings, this.#followed(handle), () => this.#replace(handle));
    this.#window = window;
    window.ended.then(() => {
      if (this.#window === window) this.quit();
    });
  }

  async quit(exitCode = 0): Promise<void> {
    if (this.#isQuitting) return;
    this.#isQuitting = true;
    this.#window?.close();
    const settled = Promise.resolve(this.#window?.ended).then(() => Promise.allSettled(this.#underWay));
    await Promise.race([settled, delay(patienceMs)]);
    process.exit(exitCode);
  }

  /** The browser can't give a closed application window back, but a new browser can. */
  async #replace(handle: RequestHandler): Promise<void> {
    const closed = this.#window;
    this.#window = undefined;
    closed?.close();
    await closed?.ended;
    await this.create(handle);
  }

  #followed(handle: RequestHandler): RequestHandler {
    return (channel, envelope) => {
      const request = handle(channel, envelope);
      const forget = () => this.#underWay.delete(request);
      this.#underWay.add(request);
      request.then(forget, forget);
      return request;
    };
  }
}

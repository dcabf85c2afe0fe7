import { setTimeout as delay } from "node:timers/promises";
import type { RequestHandler } from "./page-answers";
import { type AppWindow, openWindow, type WindowSettings } from "./window";

/** How long requests under way may keep the process after its window has closed. */
const patienceMs = 15_000;

/** The application lives as long as its one window, and until everything under way has come to its end. */
export class ApplicationWindow {
  private readonly underWay = new Set<Promise<unknown>>();
  private readonly lastSteps: (() => Promise<unknown>)[] = [];
  private window?: Promise<AppWindow>;
  private isQuitting = false;

  constructor(private readonly settings: WindowSettings) {}

  async create(handle: RequestHandler): Promise<void> {
    const opening = openWindow(this.settings, this.followed(handle), () => this.replace(handle));
    this.window = opening;
    const { ended } = await opening;
    ended.then(() => {
      if (this.window === opening) this.quit();
    });
  }

  /** What is done when the window has closed, before the process ends. */
  beforeEnd(step: () => Promise<unknown>): void {
    this.lastSteps.push(step);
  }

  async quit(exitCode = 0): Promise<void> {
    if (this.isQuitting) return;
    this.isQuitting = true;
    const settled = this.close().then(() => Promise.allSettled(this.underWay));
    await Promise.race([settled, delay(patienceMs)]);
    for (const step of this.lastSteps) await step().catch((error) => console.error("Chiusura incompleta:", error));
    process.exit(exitCode);
  }

  /** Closes the window, also one that is only just opening. */
  private async close(): Promise<void> {
    const window = await this.window?.catch(() => undefined);
    window?.close();
    await window?.ended;
  }

  /** The browser can't give a closed application window back, but a new browser can. */
  private async replace(handle: RequestHandler): Promise<void> {
    const closing = this.close();
    this.window = undefined;
    await closing;
    await this.create(handle);
  }

  private followed(handle: RequestHandler): RequestHandler {
    return (channel, envelope) => {
      const request = handle(channel, envelope);
      const forget = () => this.underWay.delete(request);
      this.underWay.add(request);
      request.then(forget, forget);
      return request;
    };
  }
}

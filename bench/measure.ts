import { monitorEventLoopDelay, performance } from "node:perf_hooks";
import { setTimeout as pause } from "node:timers/promises";
import type { Snapshot } from "../shared/contracts";

/** One line of the report. */
export interface Figure {
  label: string;
  value: string;
}

export interface Benchmark {
  name: string;
  /** `sizes` are those of the archives that it makes for itself, in years of a busy firm. */
  run(archive: Snapshot, sizes: number[]): Promise<Figure[]>;
}

export interface MainThreadCost {
  /** How long the main thread was busy, in milliseconds. */
  busy: number;
  /** The longest time in which it could do nothing else. */
  longestPause: number;
  /** From the call to its answer. */
  elapsed: number;
}

/** What a piece of work costs the main thread. */
export async function mainThreadCost(work: () => Promise<unknown>): Promise<MainThreadCost> {
  const resolution = 1;
  const delay = monitorEventLoopDelay({ resolution });
  delay.enable();
  await pause(50);
  delay.reset();
  const start = performance.now();
  const before = performance.eventLoopUtilization();
  await work();
  const { active } = performance.eventLoopUtilization(before);
  const elapsed = performance.now() - start;
  await pause(5);
  delay.disable();
  return { busy: active, longestPause: Math.max(0, delay.max / 1e6 - resolution), elapsed };
}

/** The median time of some work. It is given what `prepare` makes anew for each run, whose time does not count. */
export async function medianTime<Input>(prepare: () => Input, work: (input: Input) => unknown): Promise<string> {
  const times: number[] = [];
  while (times.length < 15) {
    const input = prepare();
    const start = performance.now();
    await work(input);
    times.push(performance.now() - start);
  }
  return milliseconds(median(times));
}

export function milliseconds(value: number): string {
  return `${value.toFixed(1)} ms`;
}

export function median(values: number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)]!;
}

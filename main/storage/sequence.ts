/** Runs asynchronous steps one after the other, whatever becomes of the one before. */
export function sequence() {
  let last: Promise<unknown> = Promise.resolve();
  return <Result>(step: () => Promise<Result>): Promise<Result> => {
    const run = last.then(step);
    last = run.catch(() => undefined);
    return run;
  };
}

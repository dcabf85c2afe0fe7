/** The code of a worker thread, bundled into one text. */
declare module "*?thread" {
  const code: string;
  export default code;
}

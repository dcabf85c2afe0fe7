import { resolve } from "node:path";

// `import code from "./some-thread?thread"` gives the bundled code of a worker thread as a text, for
// `new Worker(code, { eval: true })`. Threads then need no files beside the application, in tests as in the build.

const suffix = /\?thread$/;

async function bundleThread(path) {
  const { build } = await import("esbuild");
  const { outputFiles, metafile } = await build({
    entryPoints: [path],
    bundle: true,
    write: false,
    metafile: true,
    platform: "node",
    target: "node20",
    format: "cjs",
    logLevel: "error",
  });
  return { code: outputFiles[0].text, files: Object.keys(metafile.inputs).map((file) => resolve(file)) };
}

export const esbuildThreads = {
  name: "threads",
  setup({ onResolve, onLoad }) {
    onResolve({ filter: suffix }, ({ path, resolveDir }) => ({
      path: resolve(resolveDir, path.replace(suffix, ".ts")),
      namespace: "thread",
    }));
    onLoad({ filter: /./, namespace: "thread" }, async ({ path }) => {
      const { code, files } = await bundleThread(path);
      return { contents: code, loader: "text", watchFiles: files };
    });
  },
};

export const viteThreads = {
  name: "threads",
  enforce: "pre",
  async load(id) {
    if (!suffix.test(id)) return undefined;
    const { code } = await bundleThread(id.replace(suffix, ""));
    return `export default ${JSON.stringify(code)};`;
  },
};

import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { onTestFinished } from "vitest";

/** What a language model does with a question: a text is its answer, a function answers in its own way. */
export type ModelReply = string | ((response: ServerResponse) => void);

export const hang: ModelReply = () => {};
export const refuse: ModelReply = (response) => response.writeHead(503).end("Troppo lavoro.");
export const showPage: ModelReply = (response) => response.end("<html>Benvenuti</html>");
export const breakOff: ModelReply = (response) => {
  response.writeHead(200, { "content-length": 1000 });
  response.write('{"choices":', () => response.destroy());
};

interface ModelRequest {
  route: string;
  // biome-ignore lint/suspicious/noExplicitAny: a body is whatever the client sent
  body: any;
}

/** A language model behind an OpenAI-style interface on the local machine, until the test ends. */
export async function startModelServer(models: string[] = ["piccolo", "grande"]) {
  const model = { baseUrl: "", reply: "Va bene." as ModelReply, requests: [] as ModelRequest[] };
  const server = createServer(async (request, response) => {
    const body = await text(request);
    model.requests.push({ route: `${request.method} ${request.url}`, body: body && JSON.parse(body) });
    const { reply } = model;
    if (request.url === "/v1/models") response.end(JSON.stringify({ data: models.map((id) => ({ id })) }));
    else if (typeof reply === "function") reply(response);
    else response.end(JSON.stringify({ choices: [{ message: { role: "assistant", content: reply } }] }));
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close().closeAllConnections());
  model.baseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1`;
  return model;
}

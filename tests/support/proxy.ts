import { createServer, type IncomingMessage, request } from "node:http";
import { type AddressInfo, connect } from "node:net";
import { onTestFinished } from "vitest";

/**
 * An office's proxy on the local machine, until the test ends. It leads every name to this port of the machine, and
 * lets pass who gives its user and password, or everybody where it has none.
 */
export async function startProxy(port: number, credentials?: string) {
  const passed: string[] = [];
  const mayPass = ({ headers, method, url }: IncomingMessage) => {
    passed.push(`${method} ${url}`);
    return !credentials || headers["proxy-authorization"] === `Basic ${Buffer.from(credentials).toString("base64")}`;
  };
  const server = createServer((asked, answer) => {
    if (!mayPass(asked)) return answer.writeHead(407).end();
    const { pathname, search } = new URL(asked.url!);
    const { method, headers } = asked;
    const onward = request({ port, host: "127.0.0.1", path: pathname + search, method, headers }, (reply) => {
      answer.writeHead(reply.statusCode!, reply.headers);
      reply.pipe(answer);
    });
    onward.on("error", () => answer.destroy());
    asked.pipe(onward);
  });
  server.on("connect", (asked, socket) => {
    socket.on("error", () => {});
    if (!mayPass(asked)) return socket.end("HTTP/1.1 407 Proxy Authentication Required\r\n\r\n");
    const onward = connect(port, "127.0.0.1", () => {
      socket.write("HTTP/1.1 200 Connection established\r\n\r\n");
      socket.pipe(onward).pipe(socket);
    });
    onward.on("error", () => socket.destroy());
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close().closeAllConnections());
  return { address: `127.0.0.1:${(server.address() as AddressInfo).port}`, passed };
}

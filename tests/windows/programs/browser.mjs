// Stands where Windows has its browser: hands what the application says to a browser outside Wine.
import { writeFileSync } from "node:fs";
import { connect, Socket } from "node:net";

const { BROWSER_ARGUMENTS, BROWSER_PORT } = process.env;
writeFileSync(BROWSER_ARGUMENTS, JSON.stringify(process.argv.slice(2)));
const browser = connect(Number(BROWSER_PORT), "127.0.0.1");
new Socket({ fd: 3, readable: true, writable: false }).pipe(browser);
browser.pipe(new Socket({ fd: 4, readable: false, writable: true }));
browser.on("close", () => process.exit());

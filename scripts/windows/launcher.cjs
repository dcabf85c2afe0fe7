// What stands inside Telvara.exe: starts the application that lies beside it, or another of its programs when the
// application asks for one by its path, as it would ask `node`.
const { runMain } = require("node:module");
const { homedir } = require("node:os");
const { dirname, join } = require("node:path");

// Windows keeps the folder in which a program runs, and an update replaces this one.
process.chdir(homedir());

const programs = join(dirname(process.execPath), "app", "dist", "main");
const [, , asked = ""] = process.argv;
if (dirname(asked) === programs) process.argv.splice(1, 1);
else process.argv[1] = join(programs, "bootstrap.mjs");
runMain();

/*
 * Holds the names written in the renderer's markup against the handlers that its areas register.
 * The markup is searched as text, and the handlers are read from the registry, which is filled
 * when this module loads. Both sides are kept under the same kinds, so that one function can list
 * what either lacks.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { areas } from "../../renderer/areas";
import { registerArea, registry } from "../../renderer/shell/registry";

// This has to run before the registry's keys are collected below, or every name in the markup
// would seem unhandled.
for (const area of areas) registerArea(area);

/**
 * The path is relative, so the tests have to be started from the folder that contains renderer.
 */
const files = readdirSync("renderer", { recursive: true, encoding: "utf8" });

function contentOf(extension: string): string {
  const named = files.filter((file) => file.endsWith(extension));
  return named.map((file) => readFileSync(join("renderer", file), "utf8")).join("\n");
}

/** The page's code without its comments: examples are no markup. */
const code = contentOf(".ts").replaceAll(/^\s*(\/\*\*|\*|\/\/).*$/gm, "");

/**
 * Gives the first group of each match, once. The pattern needs the g flag, since matchAll throws
 * without it.
 */
function found(pattern: RegExp, text = code): string[] {
  return [...new Set([...text.matchAll(pattern)].map((match) => match[1]!))];
}

const written = {
  action: found(/data-action="([\w-]+)"/g),
  form: found(/data-form="([\w-]+)"/g),
  modal: found(/data-modal="(\w+)"/g),
  detail: found(/data-detail="([\w-]+)"/g),
  view: found(/data-view="(\w+)"/g),
  attribute: found(/[\s`](data-[a-z-]+)(?=[=\s>"`])/g),
};

const handled = {
  action: Object.keys(registry.actions),
  form: Object.keys(registry.forms),
  modal: Object.keys(registry.modals),
  detail: Object.keys(registry.details),
  view: Object.keys(registry.views),
  attribute: Object.keys(registry.controls),
};

/** Attributes without a handler of their own: arguments that code reads, and marks for selectors. */
function isRead(attribute: string): boolean {
  // The browser offers data-studio-tab as dataset.studioTab. Cutting the five characters of
  // "data-" and raising the letter after each hyphen gives the name that code would use.
  const camelCase = attribute.slice(5).replaceAll(/-(\w)/g, (_, letter: string) => letter.toUpperCase());
  return new RegExp(`\\[${attribute}\\b|\\b${camelCase}\\b`).test(code + contentOf(".css"));
}

function missing(kind: keyof typeof written, names: string[], others: string[]): string[] {
  // The kind goes in front so that a failure reads like "action logout" and says where to look.
  return names.filter((name) => !others.includes(name)).map((name) => `${kind} ${name}`);
}

test("what the markup names is handled", () => {
  const kinds = ["action", "form", "modal", "detail", "view"] as const;
  const attributes = [...handled.attribute, ...written.attribute.filter(isRead)];
  const unhandled = kinds.flatMap((kind) => missing(kind, written[kind], handled[kind]));
  expect([...unhandled, ...missing("attribute", written.attribute, attributes)].sort()).toEqual([]);
});

test("what is handled stands in some markup", () => {
  const kinds = ["action", "form", "attribute"] as const;
  expect(kinds.flatMap((kind) => missing(kind, handled[kind], written[kind])).sort()).toEqual([]);
});

test("names in markup are plain text, so that the tests above can see them", () => {
  // The searches above take letters, digits and hyphens. A name put together with ${...} would
  // slip through them unseen.
  expect(found(/(data-(?:action|form|modal|detail)="\$\{[^}]*\}")/g)).toEqual([]);
});

test("no field hides what the frame reads of its form", () => {
  // A control's name becomes a property of its form and hides the built-in one: with a field named
  // id, form.id would be that field.
  expect(found(/\bname="(id|dataset|elements)"/g)).toEqual([]);
});

test("a name that two areas register fails at start", () => {
  // The loop at the top has already registered logout with the real areas, so this second one must
  // throw.
  const twice = () => registerArea({ actions: { logout: () => {} } });
  expect(twice).toThrow('"logout" is registered twice among the actions.');
});

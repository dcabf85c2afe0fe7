import { readdirSync, readFileSync } from "node:fs";
import { dirname, join, normalize } from "node:path";
import { root } from "./setup.mjs";

/** The areas of the services from the ground up: one uses what stands below it, and none beside it. */
const floors = [
  ["common", "documents"],
  ["registries", "users", "management"],
  ["accounting"],
  ["invoicing"],
  ["vat"],
  ["taxes"],
  ["cash", "pec", "conservation"],
  ["security", "balance", "dashboard", "checks"],
  ["studio", "kanban"],
  ["assistant", "support", "updates"],
];

const services = join(root, "main/services");
const floorOf = new Map(floors.flatMap((areas, floor) => areas.map((area) => [area, floor])));

/** The imports that lead up or sideways, as "area/file imports area". */
export function wrongImports() {
  const files = readdirSync(services, { recursive: true, encoding: "utf8" }).map((file) => file.replaceAll("\\", "/"));
  return files
    .filter((file) => file.endsWith(".ts") && file.includes("/"))
    .flatMap((file) => {
      const own = file.split("/")[0];
      if (!floorOf.has(own)) return [`${own} has no floor`];
      const imported = readFileSync(join(services, file), "utf8").matchAll(/ from "(\.[^"]+)"/g);
      return [...imported].flatMap(([, path]) => {
        const area = normalize(join(dirname(file), path))
          .replaceAll("\\", "/")
          .split("/")[0];
        const isWrong = area !== own && floorOf.has(area) && floorOf.get(area) >= floorOf.get(own);
        return isWrong ? [`${file} imports ${area}`] : [];
      });
    });
}

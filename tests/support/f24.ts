import type { F24Row } from "../../shared/contracts";

/** A row of an F24 form, by the key of its tax: "iva 2026-05", "altro". */
export function f24Row(tax: string, amount: number, parts: Partial<F24Row> = {}): F24Row {
  const [name, period = ""] = tax.split(" ") as [string, string?];
  return { tax: name, period, amount, accountCode: name === "iva" ? "260.001" : "270.001", ...parts };
}

import { sha256 } from "../../sha256";
import { recordsById } from "../../storage/remember";

/** The next number of a series that nothing in it bears, beginning with one more than it has records. */
export function nextFreeNumber(records: number, isTaken: (number: number) => boolean): number {
  let number = records + 1;
  while (isTaken(number)) number += 1;
  return number;
}

/**
 * The identity of a record that takes a number of a series. Two workstations that give out the same number at the same
 * moment make the same identity of it, and the central server refuses the second: no number is ever given out twice.
 */
export function numberedId(...series: (string | number)[]): string {
  const digits = sha256(series.join("/"));
  return [
    digits.slice(0, 8),
    digits.slice(8, 12),
    `8${digits.slice(12, 15)}`,
    `a${digits.slice(15, 18)}`,
    digits.slice(18, 30),
  ].join("-");
}

/**
 * The identity that a new record has from its content: two workstations that enter the same at the same moment make the
 * same of it, and the second is checked against the first. One that is taken stays with its record.
 */
export function contentId(records: { id: string }[], ...content: (string | number)[]): string {
  const known = recordsById(records);
  const idOf = (time: number) => numberedId(...content, time);
  return idOf(nextFreeNumber(0, (time) => known.has(idOf(time))));
}

import { remembered } from "./remember";

// What was entered by mistake stays on record. In the journal its opposite makes up for it; everything else that is read
// off movements and cash documents leaves out both.

interface Reversible {
  /** The movement that this one takes back. */
  reverses?: string;
  /** The movement that took this record back. */
  reversedBy?: string;
}

/** Whether a movement or a cash document counts. */
export function stands({ reverses, reversedBy }: Reversible): boolean {
  return !reverses && !reversedBy;
}

/** Those that count: the same list where all do. */
export const standing = remembered((records: Reversible[]) =>
  records.every(stands) ? records : records.filter(stands),
) as <Item extends Reversible>(records: Item[]) => Item[];

/**
 * The whole cents of an amount: amounts that may differ by a cent are compared here, never as fractions. Halves go up.
 * Stored files, both processes and the central server rely on exactly these cents, so the rule is not to be refined.
 */
export function cents(value: number): number {
  return Math.round((Number(value) + Number.EPSILON) * 100);
}

/** An amount in whole cents, as a number of euro. */
export function roundMoney(value: number): number {
  return cents(value) / 100;
}

/** Whether two amounts are not the same to the cent. */
export function differs(left: number, right: number): boolean {
  return cents(left) !== cents(right);
}

/** Whether two amounts agree within one cent. */
export function agree(left: number, right: number): boolean {
  return Math.abs(cents(left) - cents(right)) <= 1;
}

/** Whether an amount lies more than one cent above its limit. */
export function exceeds(amount: number, limit: number): boolean {
  return cents(amount) - cents(limit) > 1;
}

/** The sum of an amount over records, in whole cents. */
export function sumMoney<Item>(items: readonly Item[], amount: (item: Item) => number): number {
  return roundMoney(items.reduce((sum, item) => sum + amount(item), 0));
}

/**
 * Rounds amounts to cents so that they still add up to their rounded sum: what one loses or gains is made up for by the
 * next.
 */
export function roundTogether(amounts: readonly number[]): number[] {
  let sum = 0;
  return amounts.map((amount) => {
    const before = roundMoney(sum);
    sum += amount;
    return roundMoney(roundMoney(sum) - before);
  });
}

export function isPercentage(value: number): boolean {
  return Number.isFinite(value) && value >= 0 && value <= 100;
}

/** Whether an amount is above zero once it is rounded to cents. */
export function isPositiveAmount(value: number): boolean {
  const amount = roundMoney(value);
  return amount > 0 && Number.isFinite(amount);
}

/** An amount of zero or more. An empty field of a form, which arrives as no number at all, is none. */
export function isAmount(value: number): boolean {
  return Number.isFinite(value) && value >= 0;
}

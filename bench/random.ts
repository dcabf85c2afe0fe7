/** Random choices that come out the same at every run. */
export class Random {
  constructor(private state = 1) {}

  /** From 0 up to, but not including, 1. */
  fraction(): number {
    this.state = (this.state + 0x6d2b79f5) | 0;
    let bits = Math.imul(this.state ^ (this.state >>> 15), this.state | 1);
    bits ^= bits + Math.imul(bits ^ (bits >>> 7), bits | 61);
    return ((bits ^ (bits >>> 14)) >>> 0) / 2 ** 32;
  }

  integer(lowest: number, highest: number): number {
    return lowest + Math.floor(this.fraction() * (highest - lowest + 1));
  }

  chance(probability: number): boolean {
    return this.fraction() < probability;
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[this.integer(0, items.length - 1)]!;
  }

  digits(count: number): string {
    return String(this.integer(0, 10 ** count - 1)).padStart(count, "0");
  }

  hex(count: number): string {
    let text = "";
    while (text.length < count) text += this.integer(2 ** 28, 2 ** 32 - 1).toString(16);
    return text.slice(0, count);
  }

  /** In the form of the ids that services make. */
  id(): string {
    const hex = this.hex(30);
    return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-4${hex.slice(12, 15)}-a${hex.slice(15, 18)}-${hex.slice(18)}`;
  }
}

import { formatEuro } from "../../../../shared/format";
import { roundMoney } from "../../../../shared/money";
import type { AiContext } from "../context";
import type { Asked, Sum } from "../reading/asked";
import { listed, whatWasRead } from "./labels";

// What is no figure of the data: sums, and questions that weren't understood whole.

export function tellSum({ amount, rate, take }: Sum): string {
  const share = roundMoney((amount * rate) / 100);
  const without = roundMoney(amount / (1 + rate / 100));
  const [whole, percent] = [formatEuro(amount), `${String(rate).replace(".", ",")}%`];
  const texts: Record<Sum["take"], string> = {
    share: `Il ${percent} di ${whole} e ${formatEuro(share)}.`,
    less: `${whole} meno il ${percent} (${formatEuro(share)}) fa ${formatEuro(amount - share)}.`,
    plus: `${whole} piu il ${percent} (${formatEuro(share)}) fa ${formatEuro(amount + share)}.`,
    within: `In ${whole}, con il ${percent} compreso, il ${percent} e ${formatEuro(amount - without)}; senza sono ${formatEuro(without)}.`,
    without: `${whole} con il ${percent} compreso, senza sono ${formatEuro(without)}; il ${percent} e ${formatEuro(amount - without)}.`,
  };
  return texts[take];
}

/** No figure: what was understood, what wasn't, and what may be meant. */
export function tellUnsure(
  { understood, words, proposals }: Extract<Asked, { is: "unsure" }>,
  context: AiContext,
): string {
  const offered = proposals.map(({ question }) => `- ${question}`);
  return [
    "Non sono sicuro di aver capito la domanda, quindi non ti do cifre che potrebbero riguardare altro.",
    understood && `Ho capito: ${whatWasRead(understood, context)}.`,
    words.length > 0 && `Non ho capito: ${listed(words.map((word) => `"${word}"`))}.`,
    ...(offered.length > 0 ? ["Intendi:", ...offered] : []),
  ]
    .filter(Boolean)
    .join("\n");
}

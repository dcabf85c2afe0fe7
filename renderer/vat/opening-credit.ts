/*
 * Shows the VAT credit a company brought along and lets somebody confirm its amount. openingCredit
 * puts the two sources together, the credit that the documents give and the amount already
 * confirmed, and the figure, the button and the question all read from it. A confirmation is sent
 * as a command, after which the data is loaded anew.
 */
import type { Company } from "../../shared/contracts";
import { formatDate, formatEuro } from "../../shared/format";
import { openingVatPeriod } from "../../shared/vat";
import { mayAsk } from "../records/access";
import { companyOfBooks } from "../records/active-client";
import { appState } from "../records/state";
import { telvara } from "../shell/bridge";
import { loadAppData } from "../shell/loader";
import { ask, type Figure } from "../ui/components";
import { html, type Markup } from "../ui/html";
import { formatNumber, parseNumber } from "../ui/inputs";
import { vatPeriodName, vatPeriodOf } from "./periods";

// The VAT credit that there was when the company became a client: it pays nothing until somebody has said how much it is.

function openingCredit(company: Company) {
  const { period, isSettled } = openingVatPeriod(company);
  const name = vatPeriodName(company, period);
  // The word is undefined until an amount is recorded for exactly this opening period, and a
  // period without a record gives a found credit of 0. While the period is unsettled, the text
  // adds that the credit meant is the one before its VAT is paid.
  return {
    until: `fino a ${name}${isSettled ? "" : `, prima di versare l'IVA di ${name}`}`,
    found: vatPeriodOf(company, period)?.openingCredit ?? 0,
    word: company.openingVatCredits?.find((one) => one.period === period),
  };
}

/**
 * A function, so that the permission is asked at each drawing and not once at loading. Without it
 * the result is false.
 */
const opens = () => mayAsk("vat.confirmOpeningCredit") && html`data-action="vat-opening-credit"`;

/** As long as it waits. */
export function waitingCreditFigure(company: Company): Figure[] {
  const { found, word } = openingCredit(company);
  // An empty list still lets the credit wait; only a company with no list at all shows nothing,
  // like one whose credit is confirmed or zero.
  if (word || found === 0 || !company.openingVatCredits) return [];
  return [
    {
      label: "Credito IVA iniziale",
      value: `${formatEuro(found)} da confermare`,
      note: "Paga l'IVA solo dopo la conferma dell'importo",
      tone: "amber",
      opens: opens(),
    },
  ];
}

export function renderOpeningCredit(company: Company): Markup | false {
  const { word } = openingCredit(company);
  const does = opens();
  return (
    does &&
    html`<button type="button" class="button small" ${does}>Credito iniziale${word && ` ${formatEuro(word.amount)}`}</button>`
  );
}

export async function confirmOpeningCredit(): Promise<void> {
  const company = companyOfBooks();
  if (!company) return;
  const { until, found, word } = openingCredit(company);
  // A recorded amount without a name was not confirmed by a person, and the text says that it has
  // already been used.
  const by = word?.confirmedByName ? `confermato da ${word.confirmedByName}` : "già usato per l'IVA";
  const said = word && ` Importo ${by} il ${formatDate(word.confirmedAt)}: ${formatEuro(word.amount)}.`;
  // The field starts from the confirmed amount if there is one, even if it is 0, and otherwise
  // from the one found.
  const amount = await ask({
    question: "Credito IVA iniziale",
    text: `Quello dei periodi ${until}. Dai documenti risultano ${formatEuro(found)}: conferma l'importo, o correggilo con quello dell'ultima liquidazione.${said ?? ""}`,
    label: "Credito in euro",
    value: formatNumber(word?.amount ?? found, 2),
    yes: "Conferma",
  });
  if (amount === undefined) return;
  // What is no number is refused by the request, which says what is missing.
  await telvara.command("vat.confirmOpeningCredit", {
    companyId: company.id,
    amount: parseNumber(amount) ?? Number.NaN,
  });
  appState.notice = "Credito IVA iniziale confermato: l'IVA dei periodi successivi ne tiene conto.";
  await loadAppData();
}

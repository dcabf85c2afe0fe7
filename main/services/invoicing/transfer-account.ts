import { isIban } from "../../../shared/companies";
import type { Company, Invoice } from "../../../shared/contracts";
import { isToItself } from "../../../shared/invoices";

const bankTransfer = "MP05";

/** The company's account, where its customer pays the invoice by transfer. */
export function transferAccount({ iban }: Pick<Company, "iban">, invoice: Invoice): string | undefined {
  const { cycle, type, paymentMode } = invoice;
  const isTransferred = paymentMode === bankTransfer && cycle === "attiva" && type !== "TD04" && !isToItself(invoice);
  const account = iban?.replaceAll(" ", "").toUpperCase() ?? "";
  return isTransferred && isIban(account) ? account : undefined;
}

/** The account that the file of an invoice names: the present one until it is sent, then the one that it was sent with. */
export function accountInFile(company: Pick<Company, "iban">, invoice: Invoice): string | undefined {
  return invoice.sdiState === "non_inviata" ? transferAccount(company, invoice) : invoice.iban;
}

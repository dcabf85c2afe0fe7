/*
 * Covers the rules that recognise invoice lines and propose accounts and centres for them. Each
 * test fills an `application` with records and then works through `ask` and `command` under a
 * named role, as a user would. The tests follow a rule's use from a mere suggestion, through
 * applying it to an invoice, to saving and listing the rules themselves.
 */
import { expect, test } from "vitest";
import type { AccountingMovement, ClassificationRule, Counterparty, InvoiceLine } from "../../../shared/contracts";
import { invoice } from "../../support/books";
import { application } from "../../support/requests";

const companyId = "company-initial";
/**
 * Unless `parts` says otherwise, a rule is active, looks for "consulenza" in the description and
 * proposes nothing. A test thus names just the fields that matter to it.
 */
const rule = (id: string, parts: Partial<ClassificationRule>): ClassificationRule => ({
  id,
  companyId,
  name: id,
  source: "description",
  match: "consulenza",
  accountCode: "",
  costCenterCode: "",
  revenueCenterCode: "",
  projectCode: "",
  priority: 60,
  active: true,
  ...parts,
});
const line = (id: string, parts: Partial<InvoiceLine>) => ({
  id,
  description: "Consulenza software gestionale",
  quantity: 1,
  unitPrice: 1,
  vatRate: 22,
  ...parts,
});
const acme = { id: "rossi", companyId, denominazione: "Acme S.r.l.", partitaIva: "01234567890" } as Counterparty;
const classifying = (classificationRules: ClassificationRule[], ...lines: InvoiceLine[]) =>
  application({ customers: [acme], classificationRules, invoices: [invoice({ companyId, lines })] });

test("the most important rule that recognises a line proposes where it belongs", async () => {
  // Three rules with priority 99 would beat the others but must not count: one belongs to another
  // company, one is inactive, and one has nothing between its commas. If an empty term counted as
  // found, that last rule would match every line. "high" shows that spaces and capitals around its
  // one term don't matter.
  const rules = [
    rule("low", {}),
    rule("high", { priority: 90, match: " SOFTWARE , ", accountCode: "705.001" }),
    rule("elsewhere", { priority: 99, companyId: "company-other" }),
    rule("retired", { priority: 99, active: false }),
    rule("article", { source: "article", match: "art-1" }),
    rule("nature", { source: "vatNature", match: "n4" }),
    rule("commas", { priority: 99, match: " , " }),
  ];
  // "l1" is recognised by both "low" and "high", and the priority of 90 beats 60. "l3" matches
  // because ART-12 contains art-1. "l5" fits no rule and gets no suggestion.
  const app = classifying(
    rules,
    line("l1", {}),
    line("l2", { description: "Consulenza" }),
    line("l3", { description: "Merce", productCode: "ART-12" }),
    line("l4", { description: "Corso", vatRate: 0, vatNature: "N4" }),
    line("l5", { description: "Altro" }),
  );

  const suggestions = await app.ask("admin", "classification.suggestions");
  // The reason quotes the criterion as it was typed, spaces and comma included, though the search
  // ignores them.
  expect(suggestions.map(({ lineId, reason }) => [lineId, reason])).toEqual([
    ["l1", 'Regola "high" su description:  SOFTWARE , '],
    ["l2", 'Regola "low" su description: consulenza'],
    ["l3", 'Regola "article" su article: art-1'],
    ["l4", 'Regola "nature" su vatNature: n4'],
  ]);
  expect(suggestions[0]).toMatchObject({ accountCode: "705.001", confidence: 98 });
  expect(suggestions[2]).toMatchObject({ sourceLabel: "ART-12 - Merce", confidence: 85 });
});

test("applying the rules changes what they propose and leaves the rest", async () => {
  // Both rules recognise "l2", but "project" has the higher priority and is applied alone, so the
  // cost centre of that line stays GEN.
  const rules = [
    rule("centre", { source: "customer", match: "acme", costCenterCode: "AMM" }),
    rule("project", { match: "licenza", revenueCenterCode: "COMM", priority: 70 }),
  ];
  const booked = { accountCode: "705.002", costCenterCode: "GEN", projectCode: "P1" };
  const app = classifying(
    rules,
    line("l1", booked),
    line("l2", { ...booked, projectCode: "", description: "Licenza" }),
  );

  await app.command("admin", "classification.applyInvoice", { invoiceId: "f1" });
  // The empty codes of a rule don't erase what a line already has, so the account 705.002 stays. A
  // revenue centre without a project fills the line's `projectCode`, which is how COMM gets there.
  expect(app.data.invoices[0]?.lines).toMatchObject([
    { ...booked, costCenterCode: "AMM" },
    { ...booked, projectCode: "COMM" },
  ]);

  // The journal would go on saying otherwise.
  const posting = { id: "m1", companyId, sequenceNumber: 7, lines: [] } as unknown as AccountingMovement;
  const posted = application({
    classificationRules: rules,
    movements: [posting],
    invoices: [invoice({ companyId, accountingMovementId: "m1" })],
  });
  // The message names the entry by its sequence number, 7, which is what a user has to look for to
  // reverse it.
  await expect(posted.command("admin", "classification.applyInvoice", { invoiceId: "f1" })).rejects.toThrow(
    "storna la registrazione 7",
  );
});

test("rules are kept by priority, each with its own company", async () => {
  const app = application({
    classificationRules: [rule("first", {}), rule("foreign", { companyId: "company-other" })],
  });
  // An empty id makes a new rule, and a known one changes the rule that has it.
  const save = (parts: Partial<ClassificationRule>) =>
    app.command("admin", "classification.upsertRule", {
      ...rule("", { name: "Ricavi", accountCode: "705.001" }),
      ...parts,
    });

  const { id } = await save({ priority: 80 });
  await save({ id: "first", priority: 90 });
  // "first" began at priority 60 and comes before the new rule with 80 just because saving raised
  // it to 90. The foreign rule isn't listed for this user.
  expect((await app.ask("admin", "classification.rules")).map((kept) => kept.id)).toEqual(["first", id]);
  // Each case spoils one field of a rule that would be accepted. The last one gives the user's own
  // company with the id of a foreign rule, so the company of the stored rule has to be checked as
  // well as the one sent.
  for (const [parts, message] of [
    [{ name: " " }, "Nome regola obbligatorio."],
    [{ match: " " }, "Criterio di riconoscimento obbligatorio."],
    [{ accountCode: "" }, "La regola deve proporre almeno"],
    [{ accountCode: "999.999" }, "Conti non presenti nel piano dei conti: 999.999."],
    [{ companyId: "company-other" }, "Accesso negato"],
    [{ id: "foreign" }, "Accesso negato"],
  ] as const) {
    await expect(save(parts), message).rejects.toThrow(message);
  }
});

/*
 * Runs the example questions of each catalogue entry through read, with a few known names, and
 * expects the entry's own id as topic.
 */
import { expect, test } from "vitest";
import { catalogue } from "../../../main/services/assistant/catalogue/catalogue";
import { examplesOf } from "../../../main/services/assistant/catalogue/topic";
import { read } from "../../support/assistant";

const names = {
  clients: ["Beta S.n.c."],
  customers: ["Rossi S.r.l.", "Bianchi Maria"],
  suppliers: ["Enel Energia S.p.A."],
};

test("every example is read as the entry that it stands for", () => {
  const misread = catalogue.flatMap(({ id, examples }) =>
    examplesOf({ examples })
      .filter((question) => read(question, names).topic !== id)
      .map((question) => `${question}: ${read(question, names).topic}, not ${id}`),
  );
  // Comparing a list shows all misread questions in one run, with both ids.
  expect(misread).toEqual([]);
});

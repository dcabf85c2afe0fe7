/*
 * Checks how passwords are hashed and verified, in the current scrypt form and in an older one,
 * and which new passwords the policy accepts. Malformed digests have to give false, not an error.
 */
import { expect, test } from "vitest";
import { hashPassword, legacyPasswordHash, verifyPassword } from "../../main/passwords";
import { passwordPolicyError } from "../../shared/password-policy";

test("a digest fits its own password only", async () => {
  const digest = await hashPassword("Città-Eterna-1");
  const [form, salt, key] = digest.split("$");

  expect(digest).toMatch(/^scrypt\$[0-9a-f]{32}\$[0-9a-f]{128}$/);
  // The salt is drawn anew each time, so equal passwords can't be recognised by their digests.
  expect(await hashPassword("Città-Eterna-1")).not.toBe(digest);

  // The key is hex and may be in either case. A missing salt, a key one digit short and trailing
  // characters must each fail, even with the right password.
  const cases: [string, string, boolean][] = [
    ["Città-Eterna-1", digest, true],
    ["Città-Eterna-1", `${form}$${salt}$${key!.toUpperCase()}`, true],
    ["Città-Eterna-2", digest, false],
    ["Città-Eterna-1", `${form}$$${key}`, false],
    ["Città-Eterna-1", digest.slice(0, -1), false],
    ["Città-Eterna-1", `${digest}zz`, false],
    ["", "", false],
  ];
  for (const [password, stored, fits] of cases) expect(await verifyPassword(password, stored), stored).toBe(fits);
});

test("digests of the known algorithms are read", async () => {
  // Computed by another implementation, so that accounts of existing archives keep their passwords.
  const legacy = "249dc73c133fbbfe84608b994d9fd77a28943a5a3867983bcb3d293e85c4a046";
  const current =
    "scrypt$00112233445566778899aabbccddeeff$578ca4759a04d952a233ec7b5f647ac1fd436715d5037c43e006b27d9465745982c4932ffc4dc81dafb49c7ab07cbd847b05bc15f0534594554aa36ef7c3a308";
  expect(legacyPasswordHash("Segreto-123")).toBe(legacy);
  expect(await verifyPassword("Segreto-123", legacy.toUpperCase())).toBe(true);
  // One changed digit is enough to fail.
  expect(await verifyPassword("Segreto-123", `0${legacy.slice(1)}`)).toBe(false);
  expect(await verifyPassword("Segreto-123", current)).toBe(true);
});

test("a new password has twelve characters of three kinds", () => {
  // "Abcdefgh-12" has four kinds but eleven characters. Accented letters form a kind of their own:
  // alone they are one kind, while with small and capital letters they make up the third.
  const cases: [string, boolean][] = [
    ["Abcdefghij12", true],
    ["abcdefghij12", false],
    ["Abcdefgh-12", false],
    ["àèìòùàèìòùàè", false],
    ["àèìòùabcdEFG", true],
  ];
  for (const [password, accepted] of cases)
    expect(passwordPolicyError(password) === undefined, password).toBe(accepted);
});

/**
 * Checks a new password by its length and its kinds of characters; one function returns the
 * refusal, the other throws it.
 */
export const PASSWORD_POLICY_MESSAGE =
  "La password deve contenere almeno 12 caratteri e tre categorie tra maiuscole, minuscole, numeri e simboli.";

/**
 * An accented letter or a space counts as a symbol.
 */
const categories = [/[a-z]/, /[A-Z]/, /[0-9]/, /[^a-zA-Z0-9]/];

export function passwordPolicyError(password: string): string | undefined {
  const met = categories.filter((category) => category.test(password)).length;
  return password.length >= 12 && met >= 3 ? undefined : PASSWORD_POLICY_MESSAGE;
}

export function validateNewPassword(password: string): void {
  const error = passwordPolicyError(password);
  if (error) throw new Error(error);
}

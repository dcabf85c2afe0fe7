import type { PreloginSupportReceipt } from "../../../shared/contracts";
import { readRememberedLoginEmail } from "../preferences";

export interface UsersState {
  authLoading: boolean;
  loginEmail: string;
  loginRemember: boolean;
  loginPasswordVisible: boolean;
  loginHelpVisible: boolean;
  /** Where the administrator of a new archive finds his password. */
  firstPasswordFile?: string;
  /** Known as soon as the sign-in page has asked. */
  hasCentralServer?: boolean;
  /** Once it has been open, it is only hidden: what was typed there stays. */
  loginSupportOpen?: boolean;
  loginSupportSubmitting: boolean;
  loginSupportReceipt?: PreloginSupportReceipt;
  loginSupportError?: string;
  demoNoticeOpen: boolean;
  legalNoticeOpen: boolean;
  legalAcceptanceError?: string;
  platformTab: "companies" | "accounts";
  /** The company whose first user is being entered. */
  newAccountCompanyId?: string;
  /** What narrows the companies to choose from, in the form that it was typed into. */
  companySearch?: { form: string; text: string };
}

export function usersState(): UsersState {
  const email = readRememberedLoginEmail();
  return {
    authLoading: false,
    loginEmail: email,
    loginRemember: email !== "",
    loginPasswordVisible: false,
    loginHelpVisible: false,
    loginSupportSubmitting: false,
    demoNoticeOpen: false,
    legalNoticeOpen: false,
    platformTab: "companies",
  };
}

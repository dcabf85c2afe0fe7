import { sha256 } from "../../sha256";

/** By which an invoice, its log and its preservation know the XML that was written or read for it. */
export const calculateXmlHash = sha256;

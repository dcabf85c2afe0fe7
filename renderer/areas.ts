import { accounting } from "./accounting";
import { assistant } from "./assistant";
import { balance } from "./balance";
import { cash } from "./cash";
import { conservation } from "./conservation";
import { dashboard } from "./dashboard";
import { invoicing } from "./invoicing";
import { kanban } from "./kanban";
import { management } from "./management";
import { pec } from "./pec";
import { registries } from "./registries";
import { security } from "./security";
import { shell } from "./shell";
import type { Area } from "./shell/registry";
import { studio } from "./studio";
import { support } from "./support";
import { taxes } from "./taxes";
import { tutorial } from "./tutorial";
import { updates } from "./updates";
import { users } from "./users";
import { vat } from "./vat";

/** Everything that the page offers. `shell/registry.ts` says how an area takes its place here. */
export const areas: Area[] = [
  shell,
  dashboard,
  users,
  registries,
  invoicing,
  accounting,
  cash,
  management,
  vat,
  taxes,
  balance,
  pec,
  conservation,
  security,
  studio,
  kanban,
  assistant,
  support,
  updates,
  tutorial,
];

import { todayUtc } from "../../../../shared/dates";
import type { RowState } from "../query";

/** How something stands of which so much is still to be paid. What has no amount is open until something is paid for it. */
export function standing(left: number | undefined, dueDate: string | undefined, today = todayUtc()): RowState[] {
  if (left === 0) return ["paid"];
  const isLate = (left === undefined || left > 0) && Boolean(dueDate) && dueDate! < today;
  return isLate ? ["open", "late"] : ["open"];
}

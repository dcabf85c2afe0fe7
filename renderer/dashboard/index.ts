import type { Area } from "../shell/registry";
import { approveAutopilotProposal } from "./autopilot";
import { renderDashboardView } from "./dashboard-view";
import { renderOperationsCenterBody } from "./operations";

/** The first screen of a company's users: how things stand, and what to do next. */
export const dashboard: Area = {
  views: { dashboard: { body: renderDashboardView } },
  modals: { operationsCenter: { title: () => "Centro operativo", body: renderOperationsCenterBody, layout: "wide" } },
  actions: { "approve-autopilot": ({ id }) => approveAutopilotProposal(id) },
};

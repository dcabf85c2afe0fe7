import type { appState } from "../records/state";
import { sets } from "../records/state";
import type { Area } from "../shell/registry";
import { renderBudgetPlanForm, submitManagementBudget } from "./budget-form";
import {
  renderManagementItem,
  renderManagementKpi,
  renderManagementMonth,
  renderManagementOrigin,
  renderManagementSummary,
} from "./details";
import { managementFilterControls, resetManagementFilters } from "./filters";
import { alignManagementItem, renderManagementItemForm, submitManagementItem } from "./item-form";
import { renderManagementView } from "./management-view";

/** What a company earns and spends, and how that compares with its budget. */
export const management: Area = {
  views: { management: { body: renderManagementView } },

  modals: {
    managementItem: { title: () => "Nuovo costo o ricavo", body: renderManagementItemForm },
    profitLossItem: { title: () => "Nuova voce conto economico", body: () => renderManagementItemForm("profitLoss") },
    budgetPlan: { title: () => "Budget e obiettivi mensili", body: renderBudgetPlanForm },
  },

  details: {
    "management-item": renderManagementItem,
    "management-origin": renderManagementOrigin,
    "management-kpi": renderManagementKpi,
    "management-summary": renderManagementSummary,
    month: renderManagementMonth,
  },

  forms: {
    "management-item": { submit: submitManagementItem, refresh: alignManagementItem },
    "management-budget": { submit: submitManagementBudget },
  },

  actions: { "reset-management-filters": resetManagementFilters },

  controls: {
    "data-management-tab": { click: sets((tab) => ({ managementTab: tab as typeof appState.managementTab })) },
    ...managementFilterControls,
  },
};

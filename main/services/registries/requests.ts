/*
 * Ties request names to the functions that serve them; those under changes are handed a draft,
 * while completeArchive gets the services and opens its own.
 */
import type { AreaRequests } from "../requests";
import { listCompanies, noteBeginnings, upsertCompany } from "./companies";
import { createCustomer, listCustomers } from "./counterparties";
import { listProducts, upsertProduct } from "./products";

export const registriesRequests = {
  queries: {
    "companies.list": listCompanies,
    "customers.list": listCustomers,
    "products.list": listProducts,
  },
  changes: {
    "company.upsert": upsertCompany,
    "customer.create": createCustomer,
    "product.upsert": upsertProduct,
  },
  completeArchive: noteBeginnings,
} satisfies AreaRequests;

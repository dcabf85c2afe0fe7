import { ensurePackages } from "./setup.mjs";

ensurePackages();

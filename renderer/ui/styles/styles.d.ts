/**
 * Lets every import path ending in .css type-check; what it brings in is typed any.
 */
declare module "*.css";

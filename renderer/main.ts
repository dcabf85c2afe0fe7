/*
 * Registers each area in list order, then starts the renderer.
 */
import { areas } from "./areas";
import { bootstrapRenderer } from "./shell/bootstrap";
import { registerArea } from "./shell/registry";
import "./ui/styles/index.css";

for (const area of areas) registerArea(area);
bootstrapRenderer();

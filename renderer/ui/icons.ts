/*
 * Draws each icon's shapes once and lets the page refer to them by id. A fixed table ties
 * kebab-case names to Lucide drawings, and its keys are the names the type checker accepts.
 * `installIcons` turns each entry into an SVG symbol on one shared sheet in the body, while `icon`
 * writes a small svg that only points to such a symbol. Both build the same `icon-` id from the
 * table's key, so an icon shows nothing until the sheet is in the document.
 */
import {
  ArrowDown,
  ArrowLeft,
  ArrowRight,
  ArrowUp,
  Banknote,
  Bell,
  BookOpenCheck,
  BriefcaseBusiness,
  Building2,
  Calculator,
  CalendarClock,
  ChartNoAxesCombined,
  ChartPie,
  ChevronRight,
  CircleCheck,
  CircleQuestionMark,
  Download,
  Eye,
  EyeOff,
  Files,
  FlaskConical,
  type IconNode,
  Inbox,
  Landmark,
  LayoutDashboard,
  LifeBuoy,
  ListTodo,
  LockKeyhole,
  LogOut,
  MailCheck,
  MessageSquareWarning,
  MessagesSquare,
  Moon,
  PanelLeftClose,
  PanelLeftOpen,
  Paperclip,
  Plus,
  RefreshCw,
  Rocket,
  Route,
  Scale,
  Search,
  Send,
  Settings,
  ShieldAlert,
  ShieldCheck,
  Sparkles,
  Sun,
  TrendingDown,
  TrendingUp,
  UserRound,
  UsersRound,
  Workflow,
  X,
} from "lucide";
import { html, type Markup } from "./html";

/** The icons that the page uses. Add a line here for a new one; the build fails for one that does not exist. */
const drawings = {
  "arrow-down": ArrowDown,
  "arrow-left": ArrowLeft,
  "arrow-right": ArrowRight,
  "arrow-up": ArrowUp,
  banknote: Banknote,
  bell: Bell,
  "book-open-check": BookOpenCheck,
  "briefcase-business": BriefcaseBusiness,
  "building-2": Building2,
  "calendar-clock": CalendarClock,
  "chart-no-axes-combined": ChartNoAxesCombined,
  "chart-pie": ChartPie,
  "chevron-right": ChevronRight,
  "circle-check": CircleCheck,
  "circle-question-mark": CircleQuestionMark,
  download: Download,
  eye: Eye,
  "eye-off": EyeOff,
  files: Files,
  "flask-conical": FlaskConical,
  inbox: Inbox,
  landmark: Landmark,
  "layout-dashboard": LayoutDashboard,
  "life-buoy": LifeBuoy,
  "list-todo": ListTodo,
  "lock-keyhole": LockKeyhole,
  "log-out": LogOut,
  "mail-check": MailCheck,
  "message-square-warning": MessageSquareWarning,
  moon: Moon,
  "panel-left-close": PanelLeftClose,
  "panel-left-open": PanelLeftOpen,
  paperclip: Paperclip,
  plus: Plus,
  "refresh-cw": RefreshCw,
  scale: Scale,
  search: Search,
  send: Send,
  settings: Settings,
  "shield-alert": ShieldAlert,
  "shield-check": ShieldCheck,
  sparkles: Sparkles,
  sun: Sun,
  "trending-down": TrendingDown,
  "trending-up": TrendingUp,
  "user-round": UserRound,
  "users-round": UsersRound,
  workflow: Workflow,
  x: X,
  calculator: Calculator,
  "messages-square": MessagesSquare,
  rocket: Rocket,
  route: Route,
} satisfies Record<string, IconNode>;

/**
 * `satisfies` checks the table yet keeps its literal keys; annotated as a Record, this type would
 * widen to any string.
 */
export type IconName = keyof typeof drawings;

/** A drawing in the colour of the text beside it. It says nothing by itself: a button that shows only an icon is named. */
export function icon(name: IconName): Markup {
  // `icon("x")` refers to `#icon-x`; the prefix must match the id set in `installIcons`.
  return html`<svg class="icon" aria-hidden="true"><use href="#icon-${name}"/></svg>`;
}

/** Puts the drawings into the page once; every `icon` refers to them. */
export function installIcons(): void {
  // Elements made without this namespace would be unknown HTML elements, which draw no shapes.
  const space = "http://www.w3.org/2000/svg";
  const sheet = document.createElementNS(space, "svg");
  sheet.setAttribute("hidden", "");
  for (const [name, drawing] of Object.entries(drawings)) {
    const symbol = document.createElementNS(space, "symbol");
    symbol.id = `icon-${name}`;
    // Lucide draws on a 24 by 24 grid; the viewBox scales that to whatever size the referring svg
    // has.
    symbol.setAttribute("viewBox", "0 0 24 24");
    // A drawing is a list of pairs, each a tag such as `path` with its attributes.
    for (const [tag, attributes] of drawing) {
      const shape = document.createElementNS(space, tag);
      // No colour or stroke is added here: shapes inherit them through `use` from the svg that
      // refers to them.
      for (const [attribute, value] of Object.entries(attributes)) shape.setAttribute(attribute, String(value));
      symbol.append(shape);
    }
    sheet.append(symbol);
  }
  // Needs an existing body; a second call would append every id again.
  document.body.append(sheet);
}

/*
 * Turns SVG sources, bundled as text through ?raw imports, into elements that can be put into the
 * page. A name leads through the table to its markup, which is parsed on first use and kept as a
 * model. Callers receive deep copies of that model, so parsing happens once per name however often
 * an icon is shown.
 */
import arrowLeft from "./icons/arrow-left.svg?raw";
import calendar from "./icons/calendar.svg?raw";
import calendarClock from "./icons/calendar-clock.svg?raw";
import camera from "./icons/camera.svg?raw";
import check from "./icons/check.svg?raw";
import chevronDown from "./icons/chevron-down.svg?raw";
import chevronLeft from "./icons/chevron-left.svg?raw";
import chevronRight from "./icons/chevron-right.svg?raw";
import circleAlert from "./icons/circle-alert.svg?raw";
import circleCheck from "./icons/circle-check.svg?raw";
import circleX from "./icons/circle-x.svg?raw";
import clock from "./icons/clock.svg?raw";
import ellipsisVertical from "./icons/ellipsis-vertical.svg?raw";
import eye from "./icons/eye.svg?raw";
import funnel from "./icons/funnel.svg?raw";
import image from "./icons/image.svg?raw";
import inbox from "./icons/inbox.svg?raw";
import info from "./icons/info.svg?raw";
import loaderCircle from "./icons/loader-circle.svg?raw";
import mail from "./icons/mail.svg?raw";
import mapPin from "./icons/map-pin.svg?raw";
import menu from "./icons/menu.svg?raw";
import minus from "./icons/minus.svg?raw";
import paperclip from "./icons/paperclip.svg?raw";
import phone from "./icons/phone.svg?raw";
import plus from "./icons/plus.svg?raw";
import refreshCw from "./icons/refresh-cw.svg?raw";
import search from "./icons/search.svg?raw";
import settings from "./icons/settings.svg?raw";
import star from "./icons/star.svg?raw";
import trash2 from "./icons/trash-2.svg?raw";
import triangleAlert from "./icons/triangle-alert.svg?raw";
import user from "./icons/user.svg?raw";
import x from "./icons/x.svg?raw";

/** The icons in use, by the names that they have at lucide.dev. To use another one, put its file beside the others. */
const icons = {
  "arrow-left": arrowLeft,
  calendar,
  "calendar-clock": calendarClock,
  camera,
  check,
  "chevron-down": chevronDown,
  "chevron-left": chevronLeft,
  "chevron-right": chevronRight,
  "circle-alert": circleAlert,
  "circle-check": circleCheck,
  "circle-x": circleX,
  clock,
  "ellipsis-vertical": ellipsisVertical,
  eye,
  funnel,
  image,
  info,
  inbox,
  "loader-circle": loaderCircle,
  mail,
  "map-pin": mapPin,
  menu,
  minus,
  paperclip,
  phone,
  plus,
  "refresh-cw": refreshCw,
  search,
  settings,
  star,
  "trash-2": trash2,
  "triangle-alert": triangleAlert,
  user,
  x,
};

/**
 * Follows the keys of the table, so a name without an entry there is a compile error.
 */
export type IconName = keyof typeof icons;

/**
 * Filled on demand by the function below; the models themselves are never handed out.
 */
const made = new Map<IconName, SVGElement>();

/** A new icon in the colour of the text around it. It says nothing to screen readers: its control carries the name. */
export function icon(name: IconName): SVGElement {
  let model = made.get(name);
  if (!model) {
    const parsed = new DOMParser().parseFromString(icons[name], "image/svg+xml").documentElement;
    // The parsed element belongs to the parser's own document; this makes a deep copy that belongs
    // to the page's.
    model = document.importNode(parsed, true) as unknown as SVGElement;
    // Replaces whatever class the file's root element had. Names ending in -left or -right get a
    // second class: "chevron-left" does, "chevron-down" doesn't.
    model.setAttribute("class", /-(left|right)$/.test(name) ? "qv-icon qv-icon-pointing" : "qv-icon");
    model.setAttribute("aria-hidden", "true");
    made.set(name, model);
  }
  // A node can stand in only one place, so handing out the model would move it away from where it
  // was shown before. What a caller changes on its copy doesn't reach later icons.
  return model.cloneNode(true) as SVGElement;
}

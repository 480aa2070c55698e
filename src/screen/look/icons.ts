import arrowLeft from "lucide-static/icons/arrow-left.svg?raw";
import calendar from "lucide-static/icons/calendar.svg?raw";
import calendarClock from "lucide-static/icons/calendar-clock.svg?raw";
import camera from "lucide-static/icons/camera.svg?raw";
import check from "lucide-static/icons/check.svg?raw";
import chevronDown from "lucide-static/icons/chevron-down.svg?raw";
import chevronLeft from "lucide-static/icons/chevron-left.svg?raw";
import chevronRight from "lucide-static/icons/chevron-right.svg?raw";
import circleAlert from "lucide-static/icons/circle-alert.svg?raw";
import circleCheck from "lucide-static/icons/circle-check.svg?raw";
import circleX from "lucide-static/icons/circle-x.svg?raw";
import clock from "lucide-static/icons/clock.svg?raw";
import ellipsisVertical from "lucide-static/icons/ellipsis-vertical.svg?raw";
import eye from "lucide-static/icons/eye.svg?raw";
import funnel from "lucide-static/icons/funnel.svg?raw";
import image from "lucide-static/icons/image.svg?raw";
import inbox from "lucide-static/icons/inbox.svg?raw";
import info from "lucide-static/icons/info.svg?raw";
import loaderCircle from "lucide-static/icons/loader-circle.svg?raw";
import mail from "lucide-static/icons/mail.svg?raw";
import mapPin from "lucide-static/icons/map-pin.svg?raw";
import menu from "lucide-static/icons/menu.svg?raw";
import minus from "lucide-static/icons/minus.svg?raw";
import paperclip from "lucide-static/icons/paperclip.svg?raw";
import phone from "lucide-static/icons/phone.svg?raw";
import plus from "lucide-static/icons/plus.svg?raw";
import refreshCw from "lucide-static/icons/refresh-cw.svg?raw";
import search from "lucide-static/icons/search.svg?raw";
import settings from "lucide-static/icons/settings.svg?raw";
import star from "lucide-static/icons/star.svg?raw";
import trash2 from "lucide-static/icons/trash-2.svg?raw";
import triangleAlert from "lucide-static/icons/triangle-alert.svg?raw";
import user from "lucide-static/icons/user.svg?raw";
import x from "lucide-static/icons/x.svg?raw";

/** The icons in use, by the names of the set. To use another one, add it here. */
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

export type IconName = keyof typeof icons;

const made = new Map<IconName, SVGElement>();

/** A new icon in the colour of the text around it. It says nothing to screen readers: its control carries the name. */
export function icon(name: IconName): SVGElement {
  let model = made.get(name);
  if (!model) {
    const parsed = new DOMParser().parseFromString(icons[name], "image/svg+xml").documentElement;
    model = document.importNode(parsed, true) as unknown as SVGElement;
    model.setAttribute("class", /-(left|right)$/.test(name) ? "qv-icon qv-icon-pointing" : "qv-icon");
    model.setAttribute("aria-hidden", "true");
    made.set(name, model);
  }
  return model.cloneNode(true) as SVGElement;
}

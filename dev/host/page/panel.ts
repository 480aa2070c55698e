/*
 * Builds the controls that stand beside the phone as one element. `makePanel` hands the same
 * `Screen` to the section builders; they change the device by posting controls through `use`, and
 * turn to the `Screen` for the back button, notifications and news of the application's state.
 * What they show comes later, from `readSettings`, `topics` and the calls to their followers, so a
 * section can be on the page before its first values arrive.
 */
import type { ApplicationState } from "../protocol";
import type { Settings } from "../settings";
import type { Topic } from "../topics";
import { use } from "./use";

/** What the panel does to the phone beside it, and hears of it. */
export interface Screen {
  pressBack(): void;
  /**
   * `open` runs when the user opens the notification, not when it is put away.
   */
  notify(title: string, message: string, open: () => void): void;
  /** Hears where the user is, and of each page of the application that has come. */
  follow(hear: (state: ApplicationState) => void): void;
}

/**
 * Sets DOM properties, not attributes, hence `className` and `onclick`. Strings in `content`
 * become text nodes and are not parsed as markup.
 */
function make<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  properties: Partial<HTMLElementTagNameMap[Name]>,
  ...content: (Node | string)[]
): HTMLElementTagNameMap[Name] {
  const element = Object.assign(document.createElement(name), properties);
  element.append(...content);
  return element;
}

/** A part of the panel: what can be done to the phone, and what comes of it. */
function part(title: string, hint: string, ...controls: Element[]): HTMLElement {
  return make("section", {}, make("h2", {}, title), ...controls, make("p", {}, hint));
}

const row = (...content: Element[]) => make("div", { className: "row" }, ...content);
const button = (title: string, onclick: () => unknown) => make("button", { type: "button", onclick }, title);

/** A choice with its name before it. It begins with what is set on the phone. */
function choice<Value>(
  title: string,
  options: Readonly<Record<string, Value>>,
  isSet: (value: Value, settings: Settings) => boolean,
  choose: (value: Value) => void,
) {
  // An option without a `value` answers with its text, so `select.value` is a key of `options`.
  const select = make("select", {}, ...Object.keys(options).map((name) => make("option", {}, name)));
  select.addEventListener("change", () => choose(options[select.value] as Value));
  use("readSettings").then((settings) => {
    // Relies on keys and values having the same order. Without a match the index is -1 and nothing
    // appears chosen. Setting it from code raises no `change`, so `choose` isn't called.
    select.selectedIndex = Object.values(options).findIndex((value) => isSet(value, settings));
  });
  return make("label", { className: "choice" }, title, select);
}

function connection(): Element {
  const toggle = document.createElement("button");
  toggle.setAttribute("role", "switch");
  toggle.setAttribute("aria-label", "Connection");
  const show = (isOn: boolean) => {
    toggle.setAttribute("aria-checked", String(isOn));
    document.body.classList.toggle("without-connection", !isOn);
  };
  // Shown as on until the settings have been read.
  show(true);
  toggle.addEventListener("click", () => {
    // The attribute holds the switch's state: a click at "true" gives false, shows it at once and
    // then sends "none".
    const isOn = toggle.getAttribute("aria-checked") !== "true";
    show(isOn);
    return use("connection", isOn ? "wifi" : "none");
  });
  use("readSettings").then((settings) => show(settings.connection !== "none"));
  // It may have been switched in another window.
  for (const name of ["online", "offline"]) document.addEventListener(name, () => show(name === "online"));
  const hint = "Switch it off and go on working. To send what you have changed, synchronize under Settings.";
  return part("Connection", hint, toggle);
}

function application(screen: Screen): Element {
  // Kept for the click on `leave`, whose meaning changes with it: "open" asks for "left", while
  // "left" and "closed" both ask for "open".
  let state: ApplicationState = "open";
  const back = button("Back", () => screen.pressBack());
  const leave = button("", () => use("application", state === "open" ? "left" : "open"));
  const close = button("Close", () => use("application", "closed"));
  // `leave` has no label until this is first called, so it must be registered before the shell
  // tells the first state.
  screen.follow((now) => {
    state = now;
    leave.textContent = { open: "Leave", left: "Return", closed: "Open" }[now];
    back.disabled = now !== "open";
    close.disabled = now === "closed";
  });
  return part("Application", "Leave it or close it: what runs in the background goes on.", row(back, leave, close));
}

/** What the company has to say of a record. */
const news: Readonly<Record<string, string>> = {
  Contact: "Asks you to call back",
  Account: "Has sent an order",
  Deal: "The customer has answered",
};

function messages(screen: Screen): Element {
  let topics: readonly Topic[] = [];
  const select = make("select", { ariaLabel: "Record" });
  const hint = "Either opens the record. Who is new comes to the phone when it synchronizes.";
  const read = async () => {
    // `topics` begins empty, so a first empty answer equals it; the check for existing options
    // still lets it through to show that nobody is signed in.
    const now = await use("topics");
    // The list may be open.
    if (JSON.stringify(now) === JSON.stringify(topics) && select.options.length > 0) return;
    topics = now;
    // Taken before the options are replaced, because that resets the selection.
    const { value } = select;
    const options = topics.map(({ name, isNew, recordId }) =>
      make("option", { value: recordId }, isNew ? `New: ${name}` : name),
    );
    select.replaceChildren(...(options.length > 0 ? options : [make("option", {}, "Nobody is signed in")]));
    // Who was new a moment ago stays chosen.
    if (topics.some(({ recordId }) => recordId === value)) select.value = value;
    // `buttons` is declared further down. That works because `read` first runs from an event or a
    // follower, after this function has set it.
    for (const control of [select, ...buttons]) control.disabled = topics.length === 0;
  };
  const send = async (tell: (topic: Topic) => void) => {
    // Options and topics share their order, so the index finds the topic. The placeholder has
    // index 0 in an empty list, which gives undefined and ends here.
    const topic = topics[select.selectedIndex];
    if (!topic) return;
    // Awaited so that `tell` comes after the newcomer is dealt with; if this fails, `tell` isn't
    // reached.
    if (topic.isNew) await use("newcomer");
    tell(topic);
  };
  // The push waits until the notification is opened, whereas `follow` uses its link at once. A
  // model without an entry in `news` gets an empty message.
  const notify = ({ name, modelName, recordId }: Topic) =>
    screen.notify(name, news[modelName] ?? "", () => use("push", { modelName, recordId }));
  const follow = ({ modelName, recordId }: Topic) =>
    use("link", { url: `https://hollinwren.example/${modelName}/${recordId}` });
  const buttons = [button("Notify", () => send(notify)), button("Open link", () => send(follow))];
  const section = part("Notifications and links", hint, select, row(...buttons));
  // Synchronizations change what the phone has.
  for (const event of ["pointerenter", "focusin"]) section.addEventListener(event, read);
  // The state itself is ignored: any news from the shell is a reason to read the topics again.
  screen.follow(read);
  return section;
}

/**
 * Latitude comes first, then longitude. Both are compared exactly with the phone's location, so
 * one that is merely near London selects nothing.
 */
const places = {
  London: [51.5074, -0.1278],
  Bristol: [51.4545, -2.5879],
  Hamburg: [53.5511, 9.9937],
  Lyon: [45.764, 4.8357],
} as const;

/** A name always shows the same person. */
const pictures = {
  "A portrait": "photo.png",
  "Another one": "visitor.png",
  "Nothing: it is put away": "Camera cancelled.",
};

function surroundings(screen: Screen): Element {
  const run = { syncSteps: [1, 2], notificationCaption: "Synchronization" };
  const synchronize = button("Synchronize as scheduled", () => use("task", run));
  // Without topics there is nothing to start, so the button follows the same list as the section
  // above.
  screen.follow(async () => {
    synchronize.disabled = (await use("topics")).length === 0;
  });
  return part(
    "Surroundings",
    "Scheduled synchronizations run in the background, also when the application is closed.",
    choice(
      "The phone is in",
      places,
      ([latitude, longitude], { location }) => location.latitude === latitude && location.longitude === longitude,
      ([latitude, longitude]) => use("location", { latitude, longitude }),
    ),
    choice(
      "Its camera sees",
      pictures,
      (picture, settings) => picture === settings.picture,
      (picture) => use("picture", picture),
    ),
    row(synchronize),
  );
}

/** What stands beside the phone, from the top; further controls join here. */
const parts = [connection, application, messages, surroundings];

export function makePanel(screen: Screen): HTMLElement {
  const panel = document.createElement("aside");
  panel.setAttribute("aria-label", "The phone's surroundings");
  // Here `make` is the section's builder and hides the element helper of that name. The order of
  // `parts` is the order on the page.
  panel.append(...parts.map((make) => make(screen)));
  return panel;
}

import type { Controls } from "../controls";

/** Uses one of the device's controls. */
export async function use<Name extends keyof Controls>(
  name: Name,
  ...args: Parameters<Controls[Name]>
): Promise<ReturnType<Controls[Name]>> {
  const answer = await fetch(`controls/${name}`, { method: "POST", body: JSON.stringify(args) });
  if (!answer.ok) throw new Error(await answer.text());
  return answer.json();
}

/** A part of the panel: what can be done to the phone, and what comes of it. */
function part(title: string, hint: string, ...controls: Element[]): HTMLElement {
  const section = document.createElement("section");
  const heading = Object.assign(document.createElement("h2"), { textContent: title });
  const text = Object.assign(document.createElement("p"), { textContent: hint });
  section.append(heading, ...controls, text);
  return section;
}

function connection(): Element {
  const toggle = document.createElement("button");
  toggle.setAttribute("role", "switch");
  toggle.setAttribute("aria-label", "Connection");
  const show = (isOn: boolean) => {
    toggle.setAttribute("aria-checked", String(isOn));
    document.body.classList.toggle("without-connection", !isOn);
  };
  show(true);
  toggle.addEventListener("click", () => {
    const isOn = toggle.getAttribute("aria-checked") !== "true";
    show(isOn);
    return use("connection", isOn ? "wifi" : "none");
  });
  use("readSettings").then((settings) => show(settings.connection !== "none"));
  const hint = "Switch it off and go on working. To send what you have changed, synchronize under Settings.";
  return part("Connection", hint, toggle);
}

/** What stands beside the phone, from the top; further controls join here. */
const parts = [connection];

export function makePanel(): HTMLElement {
  const panel = document.createElement("aside");
  panel.setAttribute("aria-label", "The phone's surroundings");
  panel.append(...parts.map((make) => make()));
  return panel;
}

/*
 * Posts a control's arguments to the host as a JSON list; a refused call rejects with the host's
 * text.
 */
import type { Controls } from "../controls";

/** Uses one of the device's controls. */
export async function use<Name extends keyof Controls>(
  name: Name,
  ...args: Parameters<Controls[Name]>
): Promise<ReturnType<Controls[Name]>> {
  // The path is relative, so a page under `/phone/` reaches the device `phone`.
  const answer = await fetch(`controls/${name}`, { method: "POST", body: JSON.stringify(args) });
  if (!answer.ok) throw new Error(await answer.text());
  return answer.json();
}

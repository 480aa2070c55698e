/*
 * Tells controls from ordinary requests by the address: a control is run and its result sent as
 * JSON, while anything else is logged, put to the rules and, if they let it, answered by the
 * server. Controls skip the log and the rules, so `release` gets through while requests are held.
 */
import { type Answer, type Incoming, json } from "../frame";
import type { BusinessServer } from "../server";
import { isOfMaps } from "../services/maps";
import { Controls } from "./controls";

const path = /^__dev\/(\w+)$/;

/** Through here goes every request, before its sign-in is looked at; "cut" breaks the connection instead of an answer. */
export async function pass(
  { controls, switches }: BusinessServer,
  incoming: Incoming,
  answer: () => Promise<Answer>,
): Promise<Answer | "cut"> {
  const [, control] = path.exec(incoming.address) ?? [];
  if (control) return run(controls, control, incoming);
  const entry = controls.requests.add(incoming);
  const unavailable = async () => ({ status: 503 });
  const isUnavailable = switches.isUnavailable && !isOfMaps(incoming.address);
  // Only the server's part is replaced: a rule with a status of its own still wins over the 503.
  const answered = await controls.rules.apply(incoming, isUnavailable ? unavailable : answer);
  entry.status = answered === "cut" ? 0 : answered.status;
  return answered;
}

/** Runs a control for a test in another process. */
async function run(controls: Controls, name: string, { method, body }: Incoming): Promise<Answer> {
  try {
    if (method !== "POST") throw new Error("Controls are used by POST");
    // Own members of the prototype are the methods; fields such as `rules` and inherited names
    // such as `toString` are refused.
    if (name === "constructor" || !Object.hasOwn(Controls.prototype, name))
      throw new Error(`There is no control "${name}"`);
    const control = controls[name as "log"] as (argument: unknown) => unknown;
    // An empty body becomes undefined, so that the defaults of `reset` and `expire` apply.
    const answer = await control.call(controls, body.length > 0 ? JSON.parse(body.toString()) : undefined);
    return json(answer ?? null);
  } catch (error) {
    return { status: 400, headers: { "content-type": "text/plain; charset=utf-8" }, body: (error as Error).message };
  }
}

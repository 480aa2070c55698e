/*
 * Answers queries sent as JSON: the body is parsed, run against the user's records under the
 * method named in the address, and the result or the refusal is written as JSON.
 */
import { type Answer, type Exchange, json, type Route } from "../frame";
import { answerQuery, writeRefusal } from "../protocol/dataService/answer";
import { unreadable } from "../protocol/dataService/json";
import { Refusal } from "../store/refusal";

/** Records by queries in JSON. */
export const dataService: readonly Route[] = [
  { method: "POST", path: /^DataService\/json\/SyncReply\/(\w+)$/, answer },
];

function answer({ server, incoming, records, asker }: Exchange, method = ""): Answer {
  try {
    const reading = { models: records.models, asker, now: server.now() };
    // The body is parsed inside the `try`, so that broken JSON is answered like any other refusal.
    return json(answerQuery(method, records, reading, readJson(incoming.body)));
  } catch (error) {
    // Only refusals have a written form here; other errors go on to the caller.
    if (!(error instanceof Refusal)) throw error;
    const { status, body } = writeRefusal(error);
    return json(body, status);
  }
}

function readJson(body: Buffer): unknown {
  try {
    return JSON.parse(body.toString());
  } catch {
    throw unreadable("The query is no JSON");
  }
}

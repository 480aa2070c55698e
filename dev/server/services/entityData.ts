/*
 * Answers requests for records as entities: one at a time, many in a batch, or the bytes of one
 * file column. Single requests and batch entries alike become a Part whose address is cut down to
 * what follows the endpoint, and answerPart carries it out within a Context. A Refusal thrown on
 * the way is turned into an answer here, while other errors go on to the caller.
 */
import type { Answer, Exchange, Route } from "../frame";
import { type Entry, type Part, readBatch, writeBatch } from "../protocol/odata/batch";
import { answerPart, type Context, notFound } from "../protocol/odata/records";
import { writeRefusal, writeRefusals } from "../protocol/odata/refusal";
import { is } from "../store/conditions";
import { Refusal } from "../store/refusal";
import { fileAnswer } from "./files";

/**
 * The lazy start lets the match begin anywhere, so
 * "/0/ServiceModel/EntityDataService.svc/ContactCollection" becomes "ContactCollection". An
 * address without the endpoint stays as it is.
 */
const endpoint = /^.*?ServiceModel\/EntityDataService\.svc\//;

function contextOf({ records, asker, incoming }: Exchange): Context {
  const isUtc = incoming.headers.useutc === "true";
  return { records, reader: { ...asker, isUtc }, created: new Map(), shapes: new Map() };
}

/** Does what is asked, or says why not, in this service's words. */
function attempt(work: () => Answer): Answer {
  try {
    return work();
  } catch (error) {
    if (error instanceof Refusal) return writeRefusal(error);
    throw error;
  }
}

/** Addresses within a batch are relative to the endpoint or whole. */
const relative = (part: Part): Part => ({ ...part, address: part.address.replace(endpoint, "") });

function answerBatch(exchange: Exchange): Answer {
  const { headers, body } = exchange.incoming;
  const mayContinue = headers.continueiferror === "true";
  const answer = (entry: Entry) => {
    // Parts of one change set share this context and its maps; separate entries of the batch each
    // start with empty ones.
    const context = contextOf(exchange);
    if ("method" in entry) return attempt(() => answerPart(context, relative(entry)));
    return mayContinue ? changeWhatGoes(context, entry) : changeAll(context, entry);
  };
  // The outer attempt is for refusals outside a single entry, such as while reading the body: then
  // one refusal answers for the whole batch.
  return attempt(() => writeBatch(readBatch(body.toString(), headers["content-type"]).map(answer)));
}

/** All changes of a set, or none: then the first refusal answers for the set. */
function changeAll(context: Context, parts: readonly Part[]): Answer | Answer[] {
  try {
    // The refusal has to leave the transaction before it is caught. Caught inside, it would look
    // to the transaction like a normal end.
    return context.records.transaction(() => parts.map((part) => answerPart(context, relative(part))));
  } catch (error) {
    if (error instanceof Refusal) return writeRefusal(error);
    throw error;
  }
}

/** Every change that can be made; one answer names those that can't. */
function changeWhatGoes(context: Context, parts: readonly Part[]): Answer | Answer[] {
  const refusals: [number, Refusal][] = [];
  const answers = context.records.transaction(() =>
    parts.flatMap((part, position) => {
      try {
        return [answerPart(context, relative(part))];
      } catch (error) {
        // Refusals stay inside the transaction, so the changes around them go on; another error
        // breaks out of it.
        if (!(error instanceof Refusal)) throw error;
        refusals.push([position, error]);
        return [];
      }
    }),
  );
  // One refusal is enough to drop the answers of the changes that were made: if the second of
  // three parts is refused, the result names only position 1.
  return refusals.length > 0 ? writeRefusals(refusals) : answers;
}

function answerOne(exchange: Exchange): Answer {
  const { method, address, body } = exchange.incoming;
  const part = { method, address, body: body.toString() };
  return attempt(() => answerPart(contextOf(exchange), relative(part)));
}

function readFile({ records }: Exchange, model = "", id = "", name = ""): Answer {
  return attempt(() => fileAnswer(records.readFile(model, id, name)));
}

function writeFile({ records, asker, incoming }: Exchange, model = "", id = "", name = ""): Answer {
  return attempt(() => {
    // An update that touches no record is answered as not found; thrown inside attempt, it takes
    // the same way as other refusals.
    if (records.update(model, is("Id", id), { [name]: incoming.body }, asker) === 0) throw notFound();
    return { status: 204 };
  });
}

/**
 * Open at its end, this also fits file addresses and $batch, so their routes must stand before the
 * general ones.
 */
const path = /^ServiceModel\/EntityDataService\.svc\//;
const filePath = /^ServiceModel\/EntityDataService\.svc\/(\w+)Collection\(guid'([\da-fA-F-]{36})'\)\/(\w+)$/;

/** Records as entities, alone and in batches. */
export const entityData: readonly Route[] = [
  { method: "GET", path: filePath, answer: readFile },
  // Uploads come from the device itself, which knows no value against forgery.
  { method: "PUT", path: filePath, withoutToken: true, answer: writeFile },
  { method: "POST", path: /^ServiceModel\/EntityDataService\.svc\/\$batch$/, answer: answerBatch },
  ...(["GET", "POST", "MERGE", "DELETE"] as const).map((method) => ({ method, path, answer: answerOne })),
];

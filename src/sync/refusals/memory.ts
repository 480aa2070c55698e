import { LogActions } from "#core/vocabulary/enums";
import type { RefusalData } from "./judgement";

// What one export remembers of its refusals: a later one may say what an earlier one meant.

export interface RefusedEntry {
  recordId: string;
  recordName: unknown;
  action: string;
  /** The record whose rights this one shares. */
  parentRecordId?: string;
  parentRecordName?: unknown;
  exception: unknown;
  additionalData: RefusalData | { isIgnorable: boolean };
}

/** By the record's identifier; true stands for a record that the server doesn't find. */
export type RefusalMemory = Record<string, RefusedEntry | true>;

export interface NotedRefusal {
  readonly id: string;
  readonly name: unknown;
  readonly parent: { readonly id: string; readonly name: unknown } | null;
  readonly action: string;
  readonly exception: unknown;
  readonly isNotFound: boolean;
}

export function noteRefusal(memory: RefusalMemory, refusal: NotedRefusal): void {
  const { id, name, parent, action, exception, isNotFound } = refusal;
  const entry = { recordId: id, recordName: name, action, exception, additionalData: { isIgnorable: false } };
  if (parent) {
    memory[id] = { ...entry, parentRecordId: parent.id, parentRecordName: parent.name };
    ignoreDetailsOf(memory, parent.id);
  } else if (action === LogActions.Create) {
    memory[id] = entry;
  } else if (isNotFound) {
    memory[id] = true;
    ignoreDetailsOf(memory, id);
  }
}

/** When a record is gone at the server, the user needn't hear of its details. */
export function ignoreDetailsOf(memory: RefusalMemory, parentId: string): void {
  if (memory[parentId] !== true) return;
  for (const entry of Object.values(memory)) {
    if (entry !== true && entry.parentRecordId === parentId) entry.additionalData.isIgnorable = true;
  }
}

/** Lets later refusals reach what the error log will get. */
export function keepData(memory: RefusalMemory, id: string, data: RefusalData): void {
  const entry = memory[id];
  if (!entry || entry === true) return;
  if (entry.additionalData.isIgnorable) data.isIgnorable = true;
  entry.additionalData = data;
}

export function isCreateRefused(memory: RefusalMemory, id: string): boolean {
  const entry = memory[id];
  return entry !== undefined && entry !== true && entry.action === LogActions.Create;
}

export function forgetCreate(memory: RefusalMemory, id: string): void {
  if (isCreateRefused(memory, id)) delete memory[id];
}

import type { AjaxResponseType } from "#core/vocabulary/enums";
import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

export interface WebResponse {
  /** 0 where no server answered. */
  status: number;
  responseText?: string;
  /** The body where it was asked for as bytes. */
  responseBytes?: ArrayBuffer;
}

export interface WebRequest extends Answers<[WebResponse]> {
  url: string;
  method?: string;
  headers?: Record<string, string>;
  data?: ArrayBuffer;
  responseType?: AjaxResponseType;
  timeout: number;
  /** False: the answer comes also when the page that asked has gone. */
  isCancelable?: boolean;
}

/** Sends requests to a server; refusals and lost connections go to `failure` with their response. */
export interface AjaxService {
  request(config: WebRequest): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Ajax": AjaxService;
  }
}

export const ajaxService = service("Quovane.Ajax", {
  request: ({ failure }) => failure?.({ status: 0 }),
});

import type { Answer } from "../../frame";
import type { Refusal, RefusalKind } from "../../store/refusal";

/** By these codes, not by the status, clients know why they were refused. */
const codes: Readonly<Record<RefusalKind, readonly [code: number, status: number, type: string]>> = {
  notFound: [1, 404, "ItemNotFoundException"],
  database: [2, 500, "DbOperationException"],
  required: [3, 400, "RequiredColumnsEmptyValuesException"],
  unreadable: [4, 400, "DataServiceException"],
  noRights: [5, 403, "SecurityException"],
};

const errorOf = ({ kind, message }: Refusal) => {
  const [code, , type] = codes[kind];
  return { code, message: { value: message }, innererror: { type, message } };
};

const answer = (status: number, error: object): Answer => ({
  status,
  headers: { "content-type": "application/json;odata=verbose;charset=utf-8" },
  body: JSON.stringify({ error }),
});

export const writeRefusal = (refusal: Refusal) => answer(codes[refusal.kind][1], errorOf(refusal));

/** What is said when some changes of a set were refused and the others kept: each refusal with its place in the set. */
export function writeRefusals(refusals: readonly (readonly [position: number, refusal: Refusal])[]): Answer {
  const errors = refusals.map(([position, refusal]) => ({ position, error: errorOf(refusal) }));
  return answer(500, {
    code: 2,
    message: { value: "Errors occurred" },
    innererror: {
      type: "Quovane.Core.Entities.Services.ServiceContext+AggregateErrorsException",
      message: JSON.stringify({ errors }),
    },
  });
}

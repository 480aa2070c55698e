/*
 * Gives all OData failures one base class that keeps the request, the response and the raw reply
 * and turns them into additional information for the log. The derived classes share those fields
 * and that text, and serve mainly to be told apart by `instanceof` and by name.
 */
import { Exception } from "../exception";
import { exceptionClass } from "../exceptionClass";
import { excerpt, json } from "../json";

// Failures that the server's OData endpoint answers.

export const ODataException = exceptionClass(Exception, "Quovane.ODataException", {
  fields: { request: null as unknown, response: null as unknown, rawResponse: null as unknown },
  // The request and the raw body pass through `excerpt` separately, so a long request can't crowd
  // out the body that follows it.
  info: ({ request, response, rawResponse }, inherited) =>
    inherited +
    (response ? json(response) : "") +
    (request ? excerpt(`\nrequest: ${json(request)}`) : "") +
    describeBody(rawResponse),
});
export const ODataBatchException = exceptionClass(ODataException, "Quovane.ODataBatchException");
export const ODataDataServiceException = exceptionClass(ODataException, "Quovane.ODataDataServiceException");
export const ODataDbOperationException = exceptionClass(ODataException, "Quovane.ODataDbOperationException");
/**
 * `instanceof ODataDbOperationException` holds for it as well, but `exceptionConfigs` goes by the
 * exact class, so this class needs its own entry there.
 */
export const ODataDeleteConstraintException = exceptionClass(
  ODataDbOperationException,
  "Quovane.ODataDeleteConstraintException",
  { message: "Sys.Exception.DeleteConstraintException.Message" },
);
export const ODataItemNotFoundException = exceptionClass(ODataException, "Quovane.ODataItemNotFoundException");
export const ODataRequiredColumnsEmptyValuesException = exceptionClass(
  ODataException,
  "Quovane.ODataRequiredColumnsEmptyValuesException",
);
export const ODataSecurityException = exceptionClass(ODataException, "Quovane.ODataSecurityException");

function describeBody(response: unknown): string {
  // `typeof null` is also "object", and destructuring null would throw, hence the second test.
  if (typeof response !== "object" || response === null) return "";
  const { body } = response as { body?: unknown };
  return excerpt(`\nresponse body: ${typeof body === "string" ? body : json(body)}`);
}

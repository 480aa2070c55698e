import { enumeration } from "./enumeration";

/** Records of the server that the client tells apart: the kinds of a number or address, and the activity type of e-mails. */
export const CommunicationTypes = enumeration(["Quovane.GUID"], {
  HomePhone: "0da6a26b-d7bc-df11-b00f-001d60e938c6",
  WorkPhone: "3dddb3cc-53ee-49c4-a71f-e9e257f59e49",
  MobilePhone: "d4a2dc80-30ca-df11-9b2a-001d60e938c6",
  SecondaryPhone: "2b387201-67cc-df11-9b2a-001d60e938c6",
  MainPhone: "6a3fb10c-67cc-df11-9b2a-001d60e938c6",
  OtherPhone: "21c0d693-9a52-43fa-b7f1-c6d8b53975d4",
  Email: "ee1c85c3-cfcb-df11-9b2a-001d60e938c6",
  URL: "6a8ba927-67cc-df11-9b2a-001d60e938c6",
  Facebook: "2795dd03-bacf-e011-92c3-00155d04c01d",
  Twitter: "e7139487-bad3-e011-92c3-00155d04c01d",
  LinkedIn: "ea0f3b0a-bacf-e011-92c3-00155d04c01d",
  ActivityTypeEmail: "e2831dec-cfc0-df11-b00f-001d60e938c6",
});

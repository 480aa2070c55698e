/** Records that models, modules or clients name by their identifiers. */
export const activityStatus = {
  planned: "c5be37ff-c317-4be3-ace0-075437b534c2",
  inProgress: "bfaa6419-070e-4c17-a091-aaf623553aab",
  waiting: "f75fae68-344e-414c-aa87-2708ca926b37",
  done: "5563bc25-27f0-4a4c-a984-f794376834eb",
  cancelled: "2f6412be-e793-4531-aada-3f1b6bb62b41",
};

/**
 * The order of the keys matters, because the lookup table pairs them with its names by position.
 * New activities are meetings by default.
 */
export const activityCategory = {
  meeting: "867634a1-4eac-404c-a9bd-34f8a1027824",
  call: "eacef868-ca62-44af-aab1-dd489adedc68",
  task: "15277968-af34-40f5-abaf-833df780c2bd",
  email: "a43ac90b-5c06-4aa3-a7ca-f058c2e12002",
};

/**
 * Keys stand in the order of a deal's course. The lookup table takes Position from it, 0 for
 * qualification up to 4 for lost, treats positions above 2 as final, and matches names and
 * probabilities the same way. A stage inserted in the middle shifts all of these.
 */
export const dealStage = {
  qualification: "3718e6f8-8283-4a90-a3b8-a14e762c9c36",
  proposal: "27d38912-95c4-4759-a613-fbdbb9468fb5",
  negotiation: "94a0b517-654d-4cc1-a102-c56f695c812d",
  won: "d4a3cb1a-1a2d-4e4a-a86b-71920ae5f17e",
  lost: "34e52d6d-8bf2-4278-a5d3-700b3e8a302e",
};

/**
 * Paired by position with the names in the lookup table; prospect is the default for a new
 * account.
 */
export const accountType = {
  customer: "1815c74e-e842-406e-a577-47541f89ee69",
  prospect: "85b4c0b2-7ad7-4e4b-adf5-5db03baa399b",
  partner: "76dcc39d-723b-44a1-aea1-5910f0b2bee8",
  supplier: "a7b96186-ed51-495d-a5d2-6aed137db95b",
};

/**
 * Eight keys for eight names in the lookup table, matched by place: secondaryPhone is shown as
 * "Second phone" and url as "Web".
 */
export const communicationType = {
  homePhone: "0da6a26b-d7bc-df11-b00f-001d60e938c6",
  workPhone: "3dddb3cc-53ee-49c4-a71f-e9e257f59e49",
  mobilePhone: "d4a2dc80-30ca-df11-9b2a-001d60e938c6",
  secondaryPhone: "2b387201-67cc-df11-9b2a-001d60e938c6",
  mainPhone: "6a3fb10c-67cc-df11-9b2a-001d60e938c6",
  otherPhone: "21c0d693-9a52-43fa-b7f1-c6d8b53975d4",
  email: "ee1c85c3-cfcb-df11-9b2a-001d60e938c6",
  url: "6a8ba927-67cc-df11-9b2a-001d60e938c6",
};

/**
 * Identifies the single PushNotificationService row that makeSystem writes.
 */
export const pushNotificationService = "24b535de-3424-4294-bebb-c5e4f8e48d75";

/** The role of all users, of which clients know the identifier. */
export const allEmployees = "a29a3ba5-4b0d-de11-9a51-005056c00008";

/** Who signs in, as records of `SysAdminUnit`. */
export const user = {
  ann: "d2b3ae79-9f2a-4c0e-a5a8-7bd0d8c1a6b4",
  ben: "6f0f2f7c-43b4-4b0b-a3ce-3a4f8ce1b0e9",
  eva: "b1d0c3f4-1c1f-4f52-ae0a-50c9f2f5b7d7",
  ivo: "0e6ad5a5-8c2f-4a39-a2b4-e9b7c64c1d21",
  anna: "110cc343-9b46-42c8-8b8a-72694a4c116a",
};

/** What whoever ships the client sets. */
export const buildSettings = {
  /** The addresses of hosted servers; "{0}" is the name of a customer's site. */
  cloudAddressTemplate: "https://{0}.example.com/",
  /** Shown in the empty field for the server's address. */
  exampleServerAddress: "https://mycompany.example.com",
  /** The keys to the service that takes usage events, 32 hexadecimal digits each; the second one is for developer mode. */
  analyticsKey: "",
  analyticsDeveloperKey: "",
};

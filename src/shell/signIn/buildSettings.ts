/** What whoever ships the client sets for the sign-in pages. */
export const buildSettings = {
  /** The addresses of hosted servers; "{0}" is the name of a customer's site. */
  cloudAddressTemplate: "https://{0}.example.com/",
  /** Shown in the empty field for the server's address. */
  exampleServerAddress: "https://mycompany.example.com",
};

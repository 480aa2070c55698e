import { scriptClient } from "../../../tests/contracts/client";
import { fileContract } from "../../../tests/contracts/files";

fileContract("in the native shell", "native", () => scriptClient("native"));
fileContract("in a browser", "browser", () => scriptClient("browser"));

/*
 * Tries the same contract on two clients, one for each variant.
 */
import { scriptClient } from "./client";
import { deviceContract } from "./device";

deviceContract("in the native shell", "native", () => scriptClient("native"));
deviceContract("in a browser", "browser", () => scriptClient("browser"));

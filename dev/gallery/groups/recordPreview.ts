/*
 * Offers a contact of the demo company for reading.
 */
import { recordGroup } from "../recordPage";

export const group = recordGroup("A contact to read", "Contact", "Preview");

/*
 * Offers a deal of the demo company for editing.
 */
import { recordGroup } from "../recordPage";

export const group = recordGroup("A deal with its products", "Deal", "Edit");

/*
 * Offers an activity of the demo company for editing.
 */
import { recordGroup } from "../recordPage";

export const group = recordGroup("An activity, whose fields depend on one another", "Activity", "Edit");

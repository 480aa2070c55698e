import { system } from "#core/platform/system";
import { published } from "#toolkit/classes/publish";
import { PhoneMainPage } from "./phoneMainPage";
import { TabletMainPage } from "./tabletMainPage";

/** The main page of this device. */
export const MainPageView = published("Quovane.view.MainPage")(system.isPhone ? PhoneMainPage : TabletMainPage);

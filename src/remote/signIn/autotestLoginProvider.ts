import { type Answers, run } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { BaseLoginProvider, type LoginConfig } from "./baseLoginProvider";

/** For a browser that was signed in before it opened the page. */
@published("Quovane.AutotestLoginProvider")
export class AutotestLoginProvider extends BaseLoginProvider {
  static override login({ success, scope }: LoginConfig): void {
    run(success, scope, []);
  }

  static override logout({ success, scope }: Answers): void {
    run(success, scope, []);
  }
}

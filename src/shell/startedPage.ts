import { core } from "#core/startup/core";
import { Component } from "#screen/component";
import { viewport } from "#screen/viewport";

/** What a page shows whose launcher isn't there: that it has started. */
export function showStarted(): void {
  const show = () => {
    const page = Component.create({
      cls: "qv-started-page",
      html: "<h1>Mobile Lumera</h1><p>The app has started.</p>",
    });
    viewport.setActiveItem(page);
  };
  core.GlobalizationManager?.initialize({ success: show, failure: show });
}

/*
 * Shows the picture at an address either as the CSS background of the component's element or in an
 * img element within it. Both updaters end in draw, which chooses the way by whether imageElement
 * exists, so that has to be settled before draw runs.
 */
import { encodeAddress } from "#core/addresses/addresses";
import { images } from "#remote/files/images";
import { Component } from "#screen/component";
import { node } from "#screen/nodes";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/** A picture, by its address: behind the element, so that it fills that, or as an image within it. */
@published("Quovane.Image", { type: "qvimage" })
export class Image extends options(Component, {
  baseCls: "x-image",
  useBackground: true,
  value: null as string | null,
}) {
  private imageElement: HTMLImageElement | null = null;

  updateUseBackground(useBackground: boolean): void {
    this.element.toggleCls("x-use-background", useBackground);
    this.imageElement?.remove();
    this.imageElement = useBackground ? null : node("img", "x-image-el");
    if (this.imageElement) {
      this.imageElement.alt = "";
      this.element.append(this.imageElement);
      // From here on draw touches the img alone, so a background left from before would stay
      // visible behind it.
      this.element.setStyle("background-image", null);
    }
    this.draw();
  }

  updateValue(value: string | null): void {
    // An address brings a hidden picture back; an empty one leaves the hidden state alone.
    if (value) this.setConfig({ hidden: false });
    this.draw();
  }

  private draw(): void {
    const value = this.value || "";
    if (this.imageElement) this.imageElement.src = encodeAddress(value);
    else this.element.setStyle("background-image", value && `url(${images.formatUrlForBackgroundImage(value)})`);
  }
}

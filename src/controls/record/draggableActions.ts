import { text } from "#core/texts/texts";
import { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import { Decorator } from "#screen/decorator";
import { Field } from "#screen/fields/field";
import { claimTouch, type Gesture } from "#screen/gestures";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { tellColumnSet } from "./fields";

/**
 * Lets what it wraps be swiped aside, which uncovers a button behind it. Raises "actionbuttontap" (this, button, component),
 * "dragstart" and "dragend" (this), and what the wrapped view field raises when it is tapped.
 */
@published("Quovane.controls.DraggableActions", { also: ["Quovane.DraggableActions"], type: "qvdraggableactions" })
export class DraggableActions extends options(Decorator, {
  /** How far the finger has to go before the component follows, in pixels. */
  draggableThreshold: 30,
  /** Where it stays open; let go before that place it closes. */
  draggableMaxLeftLimit: -100,
  minDraggableConstraint: -200,
  maxDraggableConstraint: 70,
  /** In milliseconds. */
  offsetAnimationTimeout: 200,
}) {
  private offset = 0;
  private dragged: { readonly from: number; isReal: boolean } | null = null;
  private actions!: Container;
  private editButton!: Button;

  override initialize(): void {
    super.initialize();
    this.addCls("x-draggable-actions");
    const edit = Button.create({ text: text("Sys.EditButton.Caption"), markerValue: "swipe-action-edit" });
    edit.on("tap", () => this.fire("actionbuttontap", this, edit, this.component));
    this.editButton = edit;
    this.nameAction(this.component instanceof Field ? (this.component.label ?? this.component.accessibleName) : null);
    this.actions = Container.create({ cls: "x-draggable-actions-container", items: [edit] });
    this.actions.setParent(this);
    this.element.insertFirst(this.actions.element);
    // Keys find the button where it is, so it has to be seen there, as long as they stay.
    this.actions.element.dom.addEventListener("focusin", () => {
      if (edit.element.dom.matches(":focus-visible")) this.animateOffset(this.draggableMaxLeftLimit);
    });
    this.actions.element.dom.addEventListener("focusout", () => this.animateOffset(0));
  }

  /** The button comes before what it is for, and has to be told from others of its kind. */
  nameAction(title: string | null): void {
    const caption = text("Sys.EditButton.Caption");
    this.editButton.element.setAttribute("aria-label", title ? `${caption} – ${title}` : null);
  }

  override updateComponent(component: Component | null, old?: Component | null): void {
    super.updateComponent(component, old);
    old?.removeCls("x-draggable-actions-component");
    component?.addCls("x-draggable-actions-component");
    for (const [event, handler] of [
      ["viewfieldtap", "onViewFieldTap"],
      ["filepreview", "onFilePreview"],
    ] as const) {
      old?.un(event, handler, this);
      component?.on(event, handler, this);
    }
    for (const [event, handler] of [
      ["dragstart", "onDragStart"],
      ["drag", "onDrag"],
      ["dragend", "onDragEnd"],
    ] as const) {
      if (old && !old.isDestroyed) old.element.un(event, handler, this);
      component?.element.on(event, handler, this);
    }
  }

  onViewFieldTap(field: Component): void {
    this.fire("viewfieldtap", field);
  }

  onFilePreview(field: Component): void {
    this.fire("filepreview", field);
  }

  override updateHidden(hidden: boolean, old?: boolean): void {
    if (!this.isConfiguring) tellColumnSet(this, hidden);
    super.updateHidden(hidden, old);
    if (hidden && !this.isConfiguring) this.moveTo(0);
  }

  // Dragging; where lines run to the left, all of it goes the other way

  private get forward(): number {
    return getComputedStyle(this.element.dom).direction === "rtl" ? -1 : 1;
  }

  /** Whoever moves the finger up or down scrolls the page. */
  onDragStart({ deltaX, deltaY }: Gesture): void {
    if (Math.abs(deltaX) <= Math.abs(deltaY)) return;
    claimTouch();
    this.dragged = { from: this.offset, isReal: false };
    this.fire("dragstart", this);
  }

  onDrag({ deltaX }: Gesture): void {
    if (!this.dragged) return;
    const { from } = this.dragged;
    const wanted = from + deltaX * this.forward;
    const place = Math.max(this.minDraggableConstraint, Math.min(wanted, this.maxDraggableConstraint));
    if (from !== 0) this.moveTo(place);
    else {
      const beyond = Math.max(0, Math.abs(place) - this.draggableThreshold);
      if (beyond > 0) this.dragged.isReal = true;
      this.moveTo(Math.sign(place) * beyond);
    }
  }

  onDragEnd(): void {
    if (!this.dragged) return;
    const { isReal } = this.dragged;
    this.dragged = null;
    const end = this.offset > this.draggableMaxLeftLimit ? 0 : this.draggableMaxLeftLimit;
    if (isReal) this.animateOffset(end);
    else if (end === 0) this.moveTo(0);
    this.fire("dragend", this);
  }

  /** Brings the component to its open or closed place, by so many pixels from the latter. */
  animateOffset(offset: number): void {
    this.moveTo(offset, this.offsetAnimationTimeout);
  }

  private moveTo(offset: number, duration = 0): void {
    this.offset = offset;
    const element = this.component?.element;
    if (!element) return;
    element.setTransitionDuration(duration);
    element.translate(offset * this.forward);
    this.actions.element.setStyle("transition-delay", `${offset === 0 ? duration : 0}ms`);
    this.actions.element.toggleCls("x-draggable-actions-open", offset !== 0);
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.actions.setParent(null).destroy();
    super.destroy();
  }
}

import type { ScrollView, TextInput, View } from 'react-native';

import type { CustomerForm } from './customerFormState';

type Field = keyof CustomerForm;

/** Room above a field that was brought into sight: its section can still be told. */
const MARGIN = 80;

const topOf = (view: View | null | undefined): number => view?.getBoundingClientRect().y ?? 0;

/** Where the form's fields are drawn: brings them into sight and holds them there. */
export class FormView {
  private places = new Map<Field, View>();
  private inputs = new Map<Field, TextInput>();
  private scroller: ScrollView | null = null;
  /** At the upper edge of the part that scrolls, and around all that is scrolled. */
  private edge: View | null = null;
  private content: View | null = null;
  private held: { field: Field; top: number } | null = null;

  readonly setScroller = (scroller: ScrollView | null): void => void (this.scroller = scroller);
  readonly setEdge = (edge: View | null): void => void (this.edge = edge);
  readonly setContent = (content: View | null): void => void (this.content = content);

  setPlace(field: Field, view: View | null): void {
    if (view) this.places.set(field, view);
    else this.places.delete(field);
  }

  setInput(field: Field, input: TextInput | null): void {
    if (input) this.inputs.set(field, input);
    else this.inputs.delete(field);
  }

  focus(field: Field): void {
    this.inputs.get(field)?.focus();
  }

  /** Scrolls until the field stands so far below the upper edge. */
  private moveTo(field: Field, below: number, animated: boolean): void {
    const place = this.places.get(field);
    if (!place || !this.content) return;
    const y = topOf(place) - topOf(this.content) - below;
    this.scroller?.scrollTo({ y: Math.max(0, y), animated });
  }

  reveal(field: Field): void {
    this.moveTo(field, MARGIN, true);
  }

  /** Before a change that makes other fields come or go above this one; `settle` follows when they are drawn. */
  hold(field: Field): void {
    this.held = { field, top: topOf(this.places.get(field)) - topOf(this.edge) };
  }

  settle(): void {
    if (this.held) this.moveTo(this.held.field, this.held.top, false);
    this.held = null;
  }
}

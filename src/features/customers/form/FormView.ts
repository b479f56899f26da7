import type { ScrollView, TextInput, View } from 'react-native';

import type { CustomerForm } from './customerFormState';

type Field = keyof CustomerForm;

/** Space above a field after scrolling to it, so that its section can still be recognised. */
const MARGIN = 80;

const topOf = (view: View | null | undefined): number => view?.getBoundingClientRect().y ?? 0;

/** Knows where the fields of the form are drawn, to scroll to them or keep them in place. */
export class FormView {
  private places = new Map<Field, View>();
  private inputs = new Map<Field, TextInput>();
  private scroller: ScrollView | null = null;
  /** `edge` marks the top of the scroll area, `content` wraps everything inside it. */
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

  /** Scrolls until the field is `below` pixels under the top edge. */
  private moveTo(field: Field, below: number, animated: boolean): void {
    const place = this.places.get(field);
    if (!place || !this.content) return;
    const y = topOf(place) - topOf(this.content) - below;
    this.scroller?.scrollTo({ y: Math.max(0, y), animated });
  }

  reveal(field: Field): void {
    this.moveTo(field, MARGIN, true);
  }

  /**
   * Remembers where the field is before others above it appear or disappear, to scroll it back there
   * afterwards.
   */
  rememberPosition(field: Field): void {
    this.held = { field, top: topOf(this.places.get(field)) - topOf(this.edge) };
  }

  restorePosition(): void {
    if (this.held) this.moveTo(this.held.field, this.held.top, false);
    this.held = null;
  }
}

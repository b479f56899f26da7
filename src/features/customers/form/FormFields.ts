import { withTimeout } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';

import type { CustomerForm, FormChanges } from './customerFormState';

type Field = keyof CustomerForm;

/** A save does not wait longer than this for something that was picked. */
const ARRIVAL_MS = 10_000;

/**
 * What stands in the form. Whoever draws a field looks at that field alone, so that a key stroke draws one field anew
 * and not the whole form.
 */
export class FormFields extends Watched<CustomerForm> {
  private arriving = new Set<Promise<unknown>>();
  private problem: { field: Field; message: string } | null = null;

  /** Changes may follow from what the form holds at this moment. */
  override change(changes: FormChanges | ((form: CustomerForm) => FormChanges)): void {
    const given = typeof changes === 'function' ? changes(this.current()) : changes;
    if (this.problem && this.problem.field in given) this.problem = null;
    super.change(given);
  }

  /** Picked photos and files may have to be copied first, which takes a while after the picker has closed. */
  async arrival<Value>(
    picking: Promise<readonly Value[]>,
    add: (picked: readonly Value[]) => void,
  ): Promise<void> {
    const work = picking.then(add);
    this.arriving.add(work);
    await work.finally(() => this.arriving.delete(work));
  }

  /** Before the form is stored: nothing that was picked is left out. */
  async complete(): Promise<void> {
    if (this.arriving.size === 0) return;
    const all = Promise.allSettled(this.arriving);
    await withTimeout(all, ARRIVAL_MS, 'still copying').catch(() => undefined);
  }

  /** Marks a field until it is changed. */
  blame(field: Field, message: string): void {
    this.problem = { field, message };
    super.change({});
  }

  /** Why the form could not be saved, where this field is to blame. */
  problemOf(field: Field): string | null {
    return this.problem?.field === field ? this.problem.message : null;
  }
}

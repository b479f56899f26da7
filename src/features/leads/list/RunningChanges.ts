import type { Lead } from '@/records/base/leadTypes';
import { presentId } from '@/records/queue';

type Patch = Partial<Lead>;

/** A change that shows before it is saved, with what its fields held before. */
interface RunningChange {
  leadId: string;
  patch: Patch;
  before: Patch;
  isSaved: boolean;
}

/** A lead that was made without network keeps being the same when the backend has given it its id. */
export const isSameLead = (one: string, other: string): boolean => presentId(one) === presentId(other);

const valuesOf = (lead: Lead, patch: Patch): Patch =>
  Object.fromEntries(Object.keys(patch).map((field) => [field, lead[field]]));

/** Remembers the changes that are on their way, so that neither a failure nor a reload undoes any but the right one. */
export class RunningChanges {
  /** Oldest first. */
  private changes: RunningChange[] = [];

  begin(lead: Lead, patch: Patch): RunningChange {
    const change = { leadId: lead.id, patch, before: valuesOf(lead, patch), isSaved: false };
    this.changes.push(change);
    return change;
  }

  /**
   * Answers the values to put back. The user picks 有意向 and then 无意向: when the first save fails, the card keeps
   * 无意向, and when both fail, it shows what stood there before.
   */
  fail(change: RunningChange): Patch {
    const at = this.changes.indexOf(change);
    this.changes.splice(at, 1);
    const later = this.changes.slice(at).filter(({ leadId }) => isSameLead(leadId, change.leadId));
    const undo: Patch = {};
    for (const [field, value] of Object.entries(change.before)) {
      (later.find(({ patch }) => field in patch)?.before ?? undo)[field] = value;
    }
    return undo;
  }

  /** Before a read, which will hold what is saved by now. */
  forgetSaved(): void {
    const firstOpen = this.changes.findIndex(({ isSaved }) => !isSaved);
    this.changes = firstOpen < 0 ? [] : this.changes.slice(firstOpen);
  }

  /** The leads that were read, with the changes that the backend may not have had by then. */
  layOver(leads: Lead[]): Lead[] {
    const changed = [...leads];
    for (const change of this.changes) {
      const at = changed.findIndex(({ id }) => isSameLead(id, change.leadId));
      const lead = changed[at];
      if (!lead) continue;
      change.before = valuesOf(lead, change.patch);
      changed[at] = { ...lead, ...change.patch };
    }
    return changed;
  }
}

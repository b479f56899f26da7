import type { Lead } from '@/records/base/leadTypes';
import { presentId } from '@/records/queue';

type Patch = Partial<Lead>;

/** A change that is shown before it is saved, with the previous values of its fields. */
interface RunningChange {
  leadId: string;
  patch: Patch;
  before: Patch;
  isSaved: boolean;
}

/** Compares lead IDs. A lead created without network later has two: its first one and the backend's. */
export const isSameLead = (one: string, other: string): boolean => presentId(one) === presentId(other);

const valuesOf = (lead: Lead, patch: Patch): Patch =>
  Object.fromEntries(Object.keys(patch).map((field) => [field, lead[field]]));

/** Keeps track of the changes being saved, so that a failed save or a reload doesn't undo any other change. */
export class RunningChanges {
  /** Oldest first. */
  private changes: RunningChange[] = [];

  begin(lead: Lead, patch: Patch): RunningChange {
    const change = { leadId: lead.id, patch, before: valuesOf(lead, patch), isSaved: false };
    this.changes.push(change);
    return change;
  }

  /**
   * Returns the values to restore after a failed save. If the user picks 有意向 and then 无意向 and the first save
   * fails, the card keeps 无意向; if both fail, it shows the original status.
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

  /** Forgets saved changes. Call this before a read, which will include them. */
  forgetSaved(): void {
    const firstOpen = this.changes.findIndex(({ isSaved }) => !isSaved);
    this.changes = firstOpen < 0 ? [] : this.changes.slice(firstOpen);
  }

  /** Applies the pending changes to leads that were read, which may not include them yet. */
  applyTo(leads: Lead[]): Lead[] {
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

import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import { copyText } from '@/platform/clipboard';
import { deleteLocalVisit } from '@/records/customers';
import { showAlert } from '@/ui/dialogs';

import type { StatsVisitRow } from '../../counting/visitRows';

/** Actions for a visit that was long-pressed. Their dialog is open while `chosen` is set. */
export class VisitActions extends Watched<{ chosen: StatsVisitRow | null }> {
  private isWorking = false;

  constructor(private readonly onDeleted: () => void) {
    super({ chosen: null });
  }

  readonly handleVisitLongPress = (chosen: StatsVisitRow): void => this.change({ chosen });

  /** Does nothing while an action is in progress, which closes the dialog itself. */
  readonly close = (): void => {
    if (!this.isWorking) this.change({ chosen: null });
  };

  readonly handleCopyVisitInfo = (): Promise<void> =>
    this.withChosen(async ({ shop_sign_name, contact_name, phone, address }) => {
      await copyText(`客户: ${shop_sign_name}\n联系人: ${contact_name}\n电话: ${phone}\n地址: ${address}`);
    });

  readonly handleDeleteVisit = (): Promise<void> =>
    this.withChosen(async ({ customer_id, id }) => {
      try {
        await deleteLocalVisit(customer_id, id);
      } catch (error) {
        showAlert('删除失败', reasonOf(error, '请稍后重试'));
        throw error;
      }
      this.onDeleted();
    });

  /** Runs an action and closes the dialog, unless the action fails. */
  private async withChosen(work: (row: StatsVisitRow) => Promise<void>): Promise<void> {
    const { chosen } = this.current();
    if (!chosen || this.isWorking) return;
    this.isWorking = true;
    await work(chosen).then(
      () => this.change({ chosen: null }),
      () => undefined,
    );
    this.isWorking = false;
  }
}

import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import { addFuelDriver, deleteFuelDriver, type FuelDriver, updateFuelDriver } from '@/records/driving';
import { showAlert, showConfirm } from '@/ui/dialogs';

import type { TripList } from '../list/TripList';
import { sayFailed } from '../messages';
import type { TripEntry } from './TripEntry';

interface DriverEditorState {
  isOpen: boolean;
  /** Null while one is being added. */
  edited: FuelDriver | null;
  name: string;
  error: string;
  isSaving: boolean;
}

const NAME_MISSING = '请输入驾驶员姓名';

/** Adds, renames and deletes drivers, and keeps the trip's form in step. */
export class DriverEditor extends Watched<DriverEditorState> {
  constructor(
    private readonly list: TripList,
    private readonly entry: TripEntry,
  ) {
    super({ isOpen: false, edited: null, name: '', error: '', isSaving: false });
  }

  open(edited: FuelDriver | null): void {
    this.change({ isOpen: true, edited, name: edited?.name ?? '' });
  }

  readonly close = (): void => this.change({ isOpen: false, edited: null, name: '' });

  readonly type = (name: string): void => this.change({ name, error: '' });

  readonly handleAddDriver = async (): Promise<void> => {
    const name = this.current().name.trim();
    if (this.current().isSaving) return;
    if (!name) return this.change({ error: NAME_MISSING });
    if (this.list.current().drivers?.some((driver) => driver.name.trim() === name)) {
      return this.change({ error: '已存在同名驾驶员' });
    }
    this.change({ isSaving: true });
    try {
      const added = await addFuelDriver(name);
      const listed = (await this.list.loadDrivers())?.find((driver) => driver.name === name);
      this.entry.chooseDriver({ id: listed?.id ?? String(added.id), name });
      this.change({ error: '' });
      this.close();
    } catch (error) {
      console.error('Failed to add driver:', error);
      this.change({ error: `添加失败: ${reasonOf(error)}` });
      // The backend may have added the driver nevertheless. The next attempt then doesn't add another one.
      await this.list.loadDrivers();
    }
    this.change({ isSaving: false });
  };

  readonly handleEditDriver = async (): Promise<void> => {
    const { edited, isSaving } = this.current();
    const name = this.current().name.trim();
    if (isSaving) return;
    if (!edited || !name) return showAlert('错误', NAME_MISSING);
    this.change({ isSaving: true });
    try {
      await updateFuelDriver(edited.id, name);
      if (this.isChosen(edited.id)) this.entry.chooseDriver({ id: edited.id, name });
      await this.list.loadDrivers();
      this.close();
      showAlert('成功', '驾驶员名字已更新');
    } catch (error) {
      sayFailed('Failed to update driver:', error, '更新驾驶员失败');
    }
    this.change({ isSaving: false });
  };

  handleDeleteDriver(id: string, { onDeleted }: { onDeleted?: () => void } = {}): void {
    const remove = async () => {
      try {
        await deleteFuelDriver(id);
        await this.list.loadDrivers();
        if (this.isChosen(id)) this.entry.chooseDriver(null);
        showAlert('成功', '驾驶员已删除');
        onDeleted?.();
      } catch (error) {
        sayFailed('Failed to delete driver:', error, '删除驾驶员失败');
      }
    };
    showConfirm('确认删除', '确定要删除这个驾驶员吗？', () => void remove(), {
      confirmText: '删除',
      danger: true,
    });
  }

  private isChosen(id: string): boolean {
    return this.entry.current().form.driver_user_id === id;
  }
}

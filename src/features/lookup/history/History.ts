import { Watched } from '@/core/lib/Watched';
import { showAlert, showConfirm } from '@/ui/dialogs';

import {
  clearSearchRecords,
  deleteSearchRecord,
  readSearchRecords,
  type SearchRecord,
} from './searchRecords';

/**
 * The search history for its screen. Records are only removed from the list after they were deleted from the
 * store.
 */
export class History extends Watched<{ records: SearchRecord[]; isLoading: boolean }> {
  constructor() {
    super({ records: [], isLoading: true });
  }

  async load(): Promise<void> {
    this.change({ isLoading: true });
    try {
      this.change({ records: await readSearchRecords() });
    } catch (error) {
      console.error('Load records error:', error);
    }
    this.change({ isLoading: false });
  }

  readonly askToDelete = (id: string): void => {
    const remove = () =>
      deleteSearchRecord(id).then(
        () => this.change({ records: this.current().records.filter((record) => record.id !== id) }),
        () => showAlert('错误', '删除失败'),
      );
    showConfirm('确认删除', '确定要删除这条查询记录吗？', remove, { confirmText: '删除', danger: true });
  };

  readonly askToClear = (): void => {
    const clear = () =>
      clearSearchRecords().then(
        () => this.change({ records: [] }),
        () => showAlert('错误', '清空失败'),
      );
    const question = `确定要清空全部 ${this.current().records.length} 条查询记录吗？`;
    showConfirm('确认清空', question, clear, { confirmText: '清空', danger: true });
  };
}

import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { dayOf, timeOf } from '@/records/base/times';
import type { NetCustomer } from '@/records/base/types';
import { claimNetCustomer, listNetPublicSea } from '@/records/customers';
import type { AlertOperations } from '@/ui';
import { showToast } from '@/ui/feedback/toast';

/** Only this one page is shown; the search finds the rest. */
const PAGE_SIZE = 200;

export const titleOf = (customer: NetCustomer): string => customer.shopSignName || '(未命名客户)';

export const returnDay = ({ returnDate }: NetCustomer): string =>
  timeOf(returnDate) ? dayOf(returnDate) : String(returnDate || '—');

const sayFailed = (title: string, error: unknown) =>
  showToast({ kind: 'error', title, text: (error as Error | null)?.message });

interface SeaState {
  customers: NetCustomer[];
  search: string;
  isLoading: boolean;
  claimingId: string | null;
}

/** The customers that nobody owns, of whom anybody may claim one. */
export class PublicSea extends Watched<SeaState> {
  private readonly loads = newestLoad();
  /** Claimed since the last load began, whose answer may still list them. */
  private readonly claimed = new Set<string>();

  constructor(private readonly alert: Pick<AlertOperations, 'showAlert'>) {
    super({ customers: [], search: '', isLoading: true, claimingId: null });
  }

  readonly type = (search: string): void => this.change({ search });

  /** With what stands in the search box. */
  readonly load = async (): Promise<void> => {
    const isNewest = this.loads.start();
    this.claimed.clear();
    try {
      const page = await listNetPublicSea({ keyword: this.current().search, pageSize: PAGE_SIZE });
      if (!page) throw new Error('客户列表加载失败');
      if (isNewest()) this.show(page.customers ?? []);
    } catch (error) {
      if (isNewest()) sayFailed('加载失败', error);
    }
    if (isNewest()) this.change({ isLoading: false });
  };

  private show(customers: NetCustomer[]): void {
    this.change({ customers: customers.filter(({ id }) => !this.claimed.has(id)) });
  }

  readonly claim = async (customer: NetCustomer): Promise<void> => {
    const { id } = customer;
    const isConfirmed = await this.alert.showAlert({
      type: 'confirm',
      title: '领取客户',
      message: `确定领取「${titleOf(customer)}」吗？\n领取后归属到你的名下，并进入保护期（超期未跟进会自动退回公海）。`,
      confirmText: '确定领取',
      cancelText: '取消',
      showCancel: true,
    });
    if (!isConfirmed) return;
    this.change({ claimingId: id });
    try {
      await claimNetCustomer(id);
      showToast({ kind: 'success', title: '领取成功', text: '客户已归属到你的名下' });
      this.claimed.add(id);
      this.show(this.current().customers);
    } catch (error) {
      sayFailed('领取失败', error);
      await this.load();
    }
    if (this.current().claimingId === id) this.change({ claimingId: null });
  };
}

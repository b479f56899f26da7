import { reasonOf } from '@/core/lib/errors';
import { changeAnswers } from '@/records/base/answers/lastAnswers';
import { forgetAnswers } from '@/records/base/answers/lateAnswers';
import { dayOf, timeOf } from '@/records/base/times';
import type { NetCustomer } from '@/records/base/types';
import { claimNetCustomer, listNetPublicSea, type NetCustomerPage } from '@/records/customers';
import type { AlertOperations } from '@/ui';
import { showToast } from '@/ui/feedback/toast';

import { Loaded } from '../backend/lists';
import { ANSWER_PREFIX } from '../backend/request';

/** Only this one page is shown; the search finds the rest. */
const PAGE_SIZE = 200;

export const titleOf = (customer: NetCustomer): string => customer.shopSignName || '(未命名客户)';

export const returnDay = ({ returnDate }: NetCustomer): string =>
  timeOf(returnDate) ? dayOf(returnDate) : String(returnDate || '—');

const POOL = 'public sea ';

interface SeaState {
  customers: NetCustomer[];
  search: string;
  claimingId: string | null;
}

/** State of the public pool: customers that nobody owns, and that any user may claim. */
export class PublicSea extends Loaded<SeaState> {
  /** Ids claimed since the last load began, as its answer may still contain them. */
  private readonly claimed = new Set<string>();

  constructor(private readonly alert: Pick<AlertOperations, 'showAlert'>) {
    super({ customers: [], search: '', claimingId: null });
  }

  readonly type = (search: string): void => this.change({ search });

  /** Loads the customers that match the search box. */
  readonly load = (): Promise<void> =>
    this.loading(async (show, read) => {
      this.claimed.clear();
      const keyword = this.current().search;
      const page = await read(POOL + keyword, async () => {
        const answer = await listNetPublicSea({ keyword, pageSize: PAGE_SIZE });
        if (!answer) throw new Error('客户列表加载失败');
        return answer;
      });
      show({ customers: this.unclaimed(page.customers) });
    });

  private readonly unclaimed = (customers: readonly NetCustomer[] = []): NetCustomer[] =>
    customers.filter(({ id }) => !this.claimed.has(id));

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
      this.change({ customers: this.unclaimed(this.current().customers) });
      changeAnswers<NetCustomerPage>(ANSWER_PREFIX + POOL, (page) => ({
        ...page,
        customers: this.unclaimed(page.customers),
      }));
    } catch (error) {
      showToast({ kind: 'error', title: '领取失败', text: reasonOf(error, '') });
      forgetAnswers(ANSWER_PREFIX + POOL);
      await this.load();
    }
    if (this.current().claimingId === id) this.change({ claimingId: null });
  };
}

import { useDeferredValue } from 'react';
import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { StaleDataBanner } from '@/records/base/answers/Unanswered';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import { CardDialog, Loading, PickList, SearchBox, SoftCover, space } from '@/ui';

import type { PhotoBinding } from './PhotoBinding';

/** Fixed, so that the search field stays under the finger while the list narrows. */
const HEIGHT = 560;

/** Asks which customer a photo belongs to. */
export function CustomerPicker({ binding }: { binding: PhotoBinding }) {
  const { target, mode, customers, isWhole, search, isWorking } = useWatched(binding);
  useOnDataOutdated(() => binding.current().target && binding.loadCustomers());
  const wanted = useDeferredValue(search);
  const items = customers?.filter(({ label, detail }) => label.includes(wanted) || detail?.includes(wanted));
  if (!target) return null;
  return (
    <CardDialog
      title={mode === 'visit' ? '选择客户（添加拜访）' : '选择客户'}
      onClose={binding.close}
      height={HEIGHT}
      ownScroll
      buttons={[
        {
          label: '找不到？新建客户',
          kind: 'soft',
          icon: 'plus',
          disabled: isWorking,
          onPress: () => binding.handleNewCustomer(target),
        },
      ]}
    >
      <View style={styles.search}>
        <SearchBox value={search} onChange={binding.setSearch} placeholder="搜索客户名称或地址" />
      </View>
      {!isWhole && (
        <StaleDataBanner
          text={customers?.length ? undefined : '客户列表加载失败，请检查网络'}
          onRetry={binding.loadCustomers}
        />
      )}
      {!items && <Loading size="small" />}
      {items && (isWhole || items.length > 0) && (
        <PickList
          items={items}
          selected={[]}
          opens
          onChange={([id]) => void binding.choose(id!)}
          emptyText="暂无客户数据"
        />
      )}
      {isWorking && <SoftCover text="正在绑定…" />}
    </CardDialog>
  );
}

const styles = StyleSheet.create({ search: { paddingHorizontal: space.l, paddingBottom: space.s } });

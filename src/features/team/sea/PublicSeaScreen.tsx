import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { useWatched } from '@/core/lib/Watched';
import { useNetBack } from '@/core/navigation/safeRouter';
import { getAppMode } from '@/core/session/connectionMode';
import type { NetCustomer } from '@/records/base/types';
import { getCustomerBadgeColor } from '@/records/vocabulary/statusColors';
import {
  Badge,
  Banner,
  Button,
  colors,
  EmptyState,
  ListCard,
  Loading,
  SearchBox,
  space,
  useAlert,
} from '@/ui';

import { ListScreen } from '../parts/ListScreen';
import { Detail, Line, TitleLine, TopBar } from '../parts/pieces';
import { usePull } from '../parts/usePull';
import { PublicSea, returnDay, titleOf } from './PublicSea';

export function PublicSeaScreen() {
  const alert = useAlert();
  const back = useNetBack(useFirstRead(getAppMode, 'network') === 'network' ? '/network/stats' : '/stats');
  const [sea] = useState(() => new PublicSea(alert));
  const { customers, search, claimingId } = useWatched(sea);
  const pull = usePull(sea.load);
  useEffect(() => void sea.load(), [sea]);
  const hasAny = customers.length > 0;

  return (
    <ListScreen
      header={{ title: '公海客户', onBack: back }}
      top={
        <>
          <Banner
            tone="primary"
            text="领取后归属到你的名下并进入保护期；超期未跟进会自动退回公海，供其他同事领取。"
          />
          <TopBar>
            <SearchBox
              value={search}
              onChange={sea.type}
              onSubmit={sea.load}
              onClear={sea.load}
              placeholder="搜索客户名 / 联系人 / 电话 / 地址"
            />
          </TopBar>
        </>
      }
      before={hasAny ? <Detail>{`共 ${customers.length} 个可领取客户`}</Detail> : undefined}
      items={customers}
      card={(customer) => (
        <SeaCard customer={customer} isClaiming={claimingId === customer.id} onClaim={sea.claim} />
      )}
      source={sea}
      waiting={<Loading text="加载公海客户…" />}
      empty={<EmptyState icon="water" title="公海暂无可领取客户" hint="客户退回 / 超期回收后会出现在这里" />}
      refresh={hasAny ? pull : undefined}
    />
  );
}

interface SeaCardProps {
  customer: NetCustomer;
  isClaiming: boolean;
  onClaim: (customer: NetCustomer) => Promise<void>;
}

function SeaCard({ customer, isClaiming, onClaim }: SeaCardProps) {
  const { region, customerStatus, contactName, contactPhone, address } = customer;
  const contact = [contactName, contactPhone].filter(Boolean).join(' · ');
  return (
    <ListCard>
      <Line>
        <View style={styles.texts}>
          <TitleLine title={titleOf(customer)} lines={1} />
          <Line wrap>
            {!!region && <Badge label={region} />}
            {!!customerStatus && <Badge label={customerStatus} {...getCustomerBadgeColor(customerStatus)} />}
            <Detail color={colors.textMuted}>{`退回日 ${returnDay(customer)}`}</Detail>
          </Line>
          {!!contact && <Detail lines={2}>{contact}</Detail>}
          {!!address && <Detail lines={1}>{address}</Detail>}
        </View>
        <Button label="领取" small busy={isClaiming} onPress={() => void onClaim(customer)} />
      </Line>
    </ListCard>
  );
}

const styles = StyleSheet.create({ texts: { flex: 1, gap: space.xs } });

import { useNavigation } from 'expo-router';
import { useDeferredValue, useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useBackButton } from '@/core/navigation/focus';
import {
  useNetBack,
  useSafeRouter,
  useSafeSearchParams,
  useSignInTakeover,
} from '@/core/navigation/safeRouter';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { OfflineStatusBar } from '@/records/older/OfflineStatusBar';
import { resolvePhotoUri } from '@/records/photos';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import { BusyCover, EmptyState, Loading, SaveBar, Screen, ScreenHeader, space, useAlert } from '@/ui';

import { FormContext } from './FormContext';
import { FormSession } from './FormSession';
import type { FormParams } from './formStart';
import { FormView } from './FormView';
import { useInterruption } from './Interruption';
import { BasicSection } from './sections/BasicSection';
import { ContactSection } from './sections/ContactSection';
import { FilesSection } from './sections/FilesSection';
import { VisitSection } from './sections/VisitSection';
import { SmartPasteCard } from './smartPaste/SmartPasteCard';

/** Creates or edits a customer. Changed parameters start a new form. */
export function CustomerCreatePage() {
  const params = useSafeSearchParams<FormParams>();
  return <CreatePage key={JSON.stringify(params)} params={params} />;
}

function CreatePage({ params }: { params: Partial<FormParams> }) {
  const [view] = useState(() => new FormView());
  const session = useSession(params, view);
  const { phase, isReached, needsNote, areFilesKnown } = useWatched(session);
  const isReady = phase === 'ready';
  const isSaving = phase === 'saving';

  const [form] = useState({ fields: session.fields, view });

  useBackButton(() => session.leave());

  return (
    <FormContext value={form}>
      <Screen>
        <OfflineStatusBar />
        <ScreenHeader title={params.editId ? '编辑客户' : '新建客户'} onBack={() => void session.leave()} />
        <View ref={(edge) => view.setEdge(edge)} collapsable={false} />
        <ScrollView ref={(scroller) => view.setScroller(scroller)} contentContainerStyle={styles.fill}>
          <View ref={(content) => view.setContent(content)} collapsable={false} style={styles.content}>
            {phase === 'loading' && <Loading text="加载客户信息..." />}
            {phase === 'unread' && <LoadFailure onRetry={session.load} />}
            {phase === 'missing' && (
              <EmptyState
                icon="building"
                title="未找到该客户数据"
                action={{ label: '重新加载', onPress: session.load }}
              />
            )}
            {!['loading', 'unread', 'missing'].includes(phase) && (
              <>
                {!isReached && <StaleDataBanner inset onRetry={session.refresh} />}
                <FormSections
                  photoFallback={resolvePhotoUri(params.photoFallbackUri)}
                  needsNote={needsNote}
                  areFilesKnown={areFilesKnown}
                  onPaste={session.paste}
                  onStatusChange={session.chooseStatus}
                />
              </>
            )}
          </View>
        </ScrollView>
        <SaveBar
          buttons={[
            { label: '暂存', disabled: !isReady, onPress: () => void session.saveDraft() },
            { label: '保存', disabled: !isReady, busy: isSaving, onPress: () => void session.save() },
          ]}
        />
        {(isSaving || phase === 'drafting') && (
          <BusyCover text={isSaving ? '正在保存…' : '正在暂存…'} hint="请勿重复点击" />
        )}
      </Screen>
    </FormContext>
  );
}

interface FormSectionsProps {
  photoFallback: string;
  needsNote: boolean;
  areFilesKnown: boolean;
  onPaste: (message: string) => void;
  onStatusChange: (status: string) => void;
}

/** Renders the sections that fill the first screen at once, and the rest a moment later. */
function FormSections(props: FormSectionsProps) {
  const isWhole = useDeferredValue(true, false);
  return (
    <>
      <SmartPasteCard onPaste={props.onPaste} />
      <BasicSection photoFallback={props.photoFallback} />
      {isWhole && (
        <>
          <ContactSection />
          <VisitSection needsNote={props.needsNote} onStatusChange={props.onStatusChange} />
          <FilesSection areKnown={props.areFilesKnown} />
        </>
      )}
    </>
  );
}

function useSession(params: Partial<FormParams>, view: FormView): FormSession {
  const alert = useAlert();
  const router = useSafeRouter();
  const navigation = useNavigation();
  const back = useNetBack('/');
  const [session] = useState(
    () =>
      new FormSession(params, {
        alert,
        back,
        open: (path, given) => router.push(path, given),
        reveal: (field) => view.reveal(field),
        isShown: () => navigation.isFocused(),
      }),
  );
  useEffect(() => void session.load(), [session]);
  useOnDataOutdated(session.refresh);
  useSignInTakeover(() => void session.keepEntries());
  useInterruption(session);
  return session;
}

const styles = StyleSheet.create({
  fill: { flexGrow: 1 },
  content: { flexGrow: 1, gap: space.m, padding: space.l },
});

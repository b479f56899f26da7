import { useState } from 'react';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import type { Lead } from '@/records/base/leadTypes';
import { type ActionItem, ActionSheet, hues } from '@/ui';

import { CustomerFormModal } from '../form/CustomerFormModal';
import { QuickNoteModal } from '../notes/QuickNoteModal';
import { leadName } from '../rules/nameAndStatus';
import { TagSheetModal } from '../tags/TagSheetModal';
import { handleConvertToFormal, handleCopyLead } from './cards/leadActions';
import { StatusSheetModal } from './cards/StatusSheetModal';
import type { LeadList } from './LeadList';
import { quickChanges } from './quickChanges';
import { isSameLead } from './RunningChanges';
import { newLeadId, saveLead } from './saveLead';

/** The dialog that is open over the list, with the lead as it was when it opened. */
export type LeadDialog =
  { kind: 'form'; lead: Lead | null } | { kind: 'status' | 'tags' | 'note' | 'actions'; lead: Lead };

type Action = 'convert' | 'copy' | 'edit' | 'delete';

const ACTIONS: readonly ActionItem<Action>[] = [
  {
    key: 'convert',
    label: '转为正式客户',
    hint: '数据带入新建客户页',
    icon: 'arrow-right-to-bracket',
    color: hues.success.strong,
  },
  { key: 'copy', label: '复制客户资料', hint: '复制到剪贴板', icon: 'copy', color: hues.purple.strong },
  { key: 'edit', label: '编辑客户', icon: 'pen-to-square', color: hues.primary.strong },
  { key: 'delete', label: '删除客户', icon: 'trash', danger: true },
];

interface LeadDialogsProps {
  dialog: LeadDialog;
  onOpen: (dialog: LeadDialog) => void;
  /** Called with the dialog to close, since another one may have replaced it. */
  onClose: (dialog: LeadDialog) => void;
  list: LeadList;
  leads: readonly Lead[];
  onDelete: (lead: Lead) => void;
  tagLibrary: readonly string[];
  onTagLibraryChange: (library: string[]) => void;
}

export function LeadDialogs(props: LeadDialogsProps) {
  const { dialog, onOpen, onClose, list, leads, onDelete, tagLibrary, onTagLibraryChange } = props;
  const router = useSafeRouter();
  const [newId] = useState(newLeadId);
  const close = () => onClose(dialog);
  const { lead: opened } = dialog;
  /** The lead with the status picked here, which may have removed it from a filtered list. */
  const [picked, setPicked] = useState<Lead | null>(null);
  const present = opened && (leads.find(({ id }) => isSameLead(id, opened.id)) ?? picked ?? opened);
  if (dialog.kind === 'form') {
    return (
      <CustomerFormModal
        customer={present}
        onClose={close}
        onSave={async (filled) => {
          if (await saveLead(list, present, filled, newId)) close();
        }}
      />
    );
  }

  const lead = present ?? dialog.lead;
  const change = quickChanges(list, lead);
  const actions: Record<Action, () => unknown> = {
    convert: () => void handleConvertToFormal(lead, (params) => router.push('/customer-create', params)),
    copy: () => handleCopyLead(lead),
    edit: () => onOpen({ kind: 'form', lead }),
    delete: () => onDelete(lead),
  };
  switch (dialog.kind) {
    case 'status':
      return (
        <StatusSheetModal
          customer={lead}
          onClose={close}
          onPickCustomerStatus={(status) => {
            setPicked({ ...lead, customer_status: status });
            void change.customerStatus(status);
          }}
          onPickEntryStatus={(status) => {
            setPicked({ ...lead, entry_status: status });
            void change.entryStatus(status);
          }}
        />
      );
    case 'tags':
      return (
        <TagSheetModal
          customer={lead}
          library={tagLibrary}
          onLibraryChange={onTagLibraryChange}
          onSave={(tags) => void change.tags(tags)}
          onClose={close}
        />
      );
    case 'note':
      return <QuickNoteModal customer={lead} onSave={(note) => void change.note(note)} onClose={close} />;
    case 'actions':
      return (
        <ActionSheet
          visible
          title={leadName(lead, '客户操作')}
          subtitle="选择要执行的操作"
          items={ACTIONS}
          onSelect={(action) => actions[action]()}
          onClose={close}
        />
      );
  }
}

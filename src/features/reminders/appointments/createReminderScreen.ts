import { ReminderActions } from './editing/ReminderActions';
import { ReminderEditor } from './editing/ReminderEditor';
import { ReminderList } from './list/ReminderList';
import { AlarmSettings } from './settings/AlarmSettings';

/** Creates the state of a reminders screen, in parts that render independently. */
export function createReminderScreen() {
  const list = new ReminderList();
  const alarms = new AlarmSettings();
  const editor = new ReminderEditor(alarms, list.fetchReminders);
  return {
    list,
    alarms,
    editor,
    actions: new ReminderActions(list, alarms),
    handleFocus: () => Promise.all([list.loadUserAndFilter(), alarms.load(), editor.checkSelectedCustomer()]),
  };
}

export type ReminderScreenState = ReturnType<typeof createReminderScreen>;

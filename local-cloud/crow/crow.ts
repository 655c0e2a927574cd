/*
 * Puts the service together from one shared state, an event log and a set of answers. Requests
 * enter through handle, changes from outside through changed, and timers through a wrapped clock;
 * after each of them the log looks for changes in the state and names who made them.
 */
import { crowHome } from '../home/crow.ts';
import type { Call, Service, Surroundings } from '../service.ts';
import { table, type Answers } from '../table.ts';
import { accountAnswers, newPasswordPage } from './accounts.ts';
import { accountOf, nameOf, Refusal } from './access.ts';
import { areaAnswers, Arming } from './areas.ts';
import { climateAnswers } from './climate.ts';
import { deviceAnswers } from './devices.ts';
import { EventLog } from './log.ts';
import { panelAnswers } from './panels.ts';
import { peopleAnswers } from './people.ts';
import { pictureAnswers, pictureFile } from './pictures.ts';
import type { Panel, Timer } from './state.ts';

/** The cloud of the Crow panels. */
export function crow(surroundings: Surroundings): Service {
  const state = crowHome(surroundings.clock);
  const log = new EventLog(state, surroundings.clock);
  const clock: Timer = {
    now: () => surroundings.clock.now(),
    iso: () => surroundings.clock.iso(),
    // Timers change the state outside a request, so the log has to look right after each has run.
    after: (milliseconds, run) =>
      surroundings.clock.after(milliseconds, () => {
        run();
        log.noteChanges(somebodyElse);
      }),
  };
  const arming = new Arming(clock);
  const answers: Answers = {
    ...accountAnswers(state, surroundings),
    ...panelAnswers(state, clock),
    ...areaAnswers(state, arming),
    ...deviceAnswers(state),
    ...peopleAnswers(state),
    ...pictureAnswers(state, clock, log),
    ...climateAnswers(state, clock),
  };
  const answer = table('Crow', answers);

  return {
    name: 'crow',
    hosts: ['crow.example.com'],
    state,
    async handle(call: Call) {
      // Looked up before the answer, so the name is at hand even if the request changes the
      // account.
      const account = accountOf(state, call);
      call.caller = account?.email;
      try {
        // The first that gives a reply wins. The await has to stay inside the try: without it a
        // Refusal from a rejected promise would pass the catch, and the log would look before the
        // change was made.
        return pictureFile(state, call) ?? newPasswordPage(state, call) ?? (await answer(call));
      } catch (error) {
        if (error instanceof Refusal) return error.reply;
        throw error;
      } finally {
        if (call.method !== 'GET') log.noteChanges(() => (account ? nameOf(account) : ''));
      }
    },
    changed() {
      // Comes before the log, since an area without a delay is armed at once here and that should
      // be logged too.
      arming.goOn(state.panels);
      log.noteChanges(somebodyElse);
    },
  };
}

/** What happens outside the app is done by another person of the household, if there is one. */
const somebodyElse = ({ users }: Panel): string => (Object.values(users)[1] ?? Object.values(users)[0])?.name ?? '';

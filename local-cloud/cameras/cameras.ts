// The platform of the IP cameras, and the cameras themselves.
import { storeSnapshots } from '../home/cameras.ts';
import { originOf, refuse, type Service, type Surroundings } from '../service.ts';
import { accountAnswers } from './accounts.ts';
import { deviceAnswers } from './devices.ts';
import { answerNetwork, guidePicture, joiningAnswers } from './joining.ts';
import { answerPhone, pictureAnswers, snapshotFile } from './pictures.ts';
import { answerPlatform } from './platform.ts';
import { settingsAnswers } from './settings.ts';
import { complete, newState, type CamerasState } from './state.ts';

const PLATFORM = 'cameras.example.com';
/** Where a browser that plays a phone reaches the cameras; a real one does it in the vendor's own way. */
const PHONE = 'camera-phone.example.com';

/**
 * The state is exposed so that the tests can look into it and change it directly.
 */
export interface CameraCloud extends Service {
  readonly state: CamerasState;
}

export function cameras({ clock, backend }: Surroundings): CameraCloud {
  const state = newState(clock);
  storeSnapshots(backend, clock);
  // One flat table from method name to answer, in which answerPlatform looks up the last part of
  // the path. Names must differ between the groups, as a later spread replaces an earlier entry.
  const answers = {
    ...accountAnswers(state),
    ...deviceAnswers(state, clock),
    ...pictureAnswers(state, clock),
    ...settingsAnswers(state, clock),
    ...joiningAnswers(state),
  };
  return {
    name: 'cameras',
    hosts: [PLATFORM, PHONE],
    state,
    handle(call) {
      // The order matters: the next line takes whatever else is sent to the phone's host.
      // startsWith lets a port follow the host name.
      if (call.host.startsWith(PHONE) && call.path.startsWith('/network/')) return answerNetwork(state, clock, call);
      if (call.host.startsWith(PHONE)) return answerPhone(state, clock, call);
      // Plain GETs carry no signature. guidePicture returns undefined for other paths, which hands
      // them on to snapshotFile.
      if (call.method === 'GET') return guidePicture(call.path) ?? snapshotFile(state, clock, call);
      return call.method === 'POST' ? answerPlatform(answers, state, call, originOf(call)) : refuse(405, { error: 'Not supported' });
    },
    changed: () => complete(state),
  };
}

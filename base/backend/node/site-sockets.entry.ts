import { workerHost } from '../../../shell/node/worker';
import { openSocket } from '../../core/node/socket';
import { serveSockets } from '../common/socket-relay';

serveSockets(workerHost().port, openSocket);

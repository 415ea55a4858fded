import { startPractice } from './practice';

// Started with the folder to keep things in and, if it was chosen, where to listen. Tells its parent where it listens,
// and ends with it.

const [folder, places = '[]'] = process.argv.slice(2);
if (!folder) throw new Error('the practice servers need a folder to keep things in');
const practice = await startPractice({ folder, places: JSON.parse(places), beginsAtHome: true });
const { origin, sites } = practice;
const end = () => practice.stop().finally(() => process.exit(0));
process.once('disconnect', end).once('SIGTERM', end).once('SIGINT', end);

if (!process.send) console.log(JSON.stringify({ origin, sites }, null, 1));
else if (process.connected) process.send({ origin, sites });
// it ended before there was anything to tell
else void end();

export { startPractice } from '../../../practice/node/practice';

import { TodayInstructions } from './today-instructions';

export default function InstrOrderPage() {
  return <TodayInstructions />;
}

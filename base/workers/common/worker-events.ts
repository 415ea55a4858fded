// What the trading window tells its task workers when a user changes how files are read and written: the event's value
// is the name of a text encoding, or of a way to write.

export const FileCodeEvent = { change: 'FileCodeEvent.change' } as const;
export const FileModeEvent = { change: 'FileModeEvent.change' } as const;
export const FileCodeConditionOrderEvent = { change: 'FileCodeConditionOrderEvent.change' } as const;

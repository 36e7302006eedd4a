import styles from "./agent-avatar.module.css";
import { type Participant, ParticipantAvatar } from "./participant-avatar.tsx";

/** The positions and sizes of up to four pictures, on a square of 32 pixels. */
const SLOTS: readonly (readonly (readonly [left: number, top: number, size: number])[])[] = [
  [],
  [[0, 0, 32]],
  [
    [1, 6, 20],
    [11, 6, 20],
  ],
  [
    [8, 0, 16],
    [0, 16, 16],
    [16, 16, 16],
  ],
  [
    [0, 0, 16],
    [16, 0, 16],
    [0, 16, 16],
    [16, 16, 16],
  ],
];
const SLOT_SQUARE = 32;

/**
 * The pictures of a group's first four members in the place of one. Assistive technology ignores it, since the group's
 * name stands beside it.
 */
export function AvatarGroup({ agents, size }: { readonly agents: readonly Participant[]; readonly size: number }) {
  const scale = size / SLOT_SQUARE;
  const slots = SLOTS[Math.min(agents.length, SLOTS.length - 1)] ?? [];
  return (
    <span aria-hidden className={styles.group} style={{ width: size, height: size }}>
      {slots.map(([left, top, slotSize], at) => {
        const agent = agents[at];
        // Of two overlapping pictures, the first is on top.
        const style = { left: left * scale, top: top * scale, zIndex: slots.length - at };
        return (
          agent && (
            <span key={agent.displayName} className={styles.slot} style={style}>
              <ParticipantAvatar agent={agent} size={slotSize * scale} />
            </span>
          )
        );
      })}
    </span>
  );
}

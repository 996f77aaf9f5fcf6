import './sumRows.css';

interface SumRowsProps {
  rows: { label: string; value: string }[];
  /** whole lines under the rows */
  lines?: string[];
}

/** What a dialog asks about: labels at the left, values at the right. */
export function SumRows({ rows, lines = [] }: SumRowsProps) {
  return (
    <div className="vq-sums">
      {rows.map(({ label, value }) => (
        <div key={label} className="vq-sums__row">
          <span>{label}</span>
          <span>{value}</span>
        </div>
      ))}
      {lines.map((line) => (
        <p key={line} className="vq-sums__line">
          {line}
        </p>
      ))}
    </div>
  );
}

/*
 * Reads the merchant's staff for the operator field and picks whom to offer first, by matching the
 * login at this till with what each employee logs in with.
 */
import { integer, text } from '../../../models/read-json';
import { AuthService } from '../../../services/session/auth-service';
import { objectOf, objectsOf } from '../../../utils/json';
import { shared } from '../../../utils/registry';
import { type FetchedChoices, useFetchedChoices } from '../fetched-choices';

/** Whoever takes goods in. */
export interface Operator {
  id: number;
  name: string;
}

/** With what they type to log in. */
interface Employee extends Operator {
  /**
   * Holds null for a code or account that the server did not send.
   */
  logins: readonly unknown[];
}

/** The merchant's staff. */
export const useOperators = (): FetchedChoices<Employee> => useFetchedChoices(readOperators);

export async function readOperators(): Promise<Employee[]> {
  const { success, data, message } = await shared(AuthService).getEmployees();
  if (success === false) throw new Error(text(message) ?? '');
  // The staff may stand under `employees` or be the data itself. Whoever has no readable id is
  // left out.
  return objectsOf(objectOf(data)?.employees ?? data).flatMap(({ id, name, employee_name, employee_code, login_account }) =>
    integer(id) === null ? [] : [{ id: integer(id)!, name: text(name ?? employee_name) || '-', logins: [text(employee_code), text(login_account)] }],
  );
}

/** Who works at this till, else the first. */
export function usualOperator(operators: readonly Employee[]): Operator | null {
  const { loginEmployeeNo } = shared(AuthService);
  // The null check matters: with nobody logged in, null would match an employee whose code is
  // missing. An empty staff gives null in the end.
  const { id, name } = operators.find(({ logins }) => loginEmployeeNo !== null && logins.includes(loginEmployeeNo)) ?? operators[0] ?? {};
  return id === undefined ? null : { id, name: name! };
}

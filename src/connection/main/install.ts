/** Joins the connection stack to the main process. */
import { answerConnectionQuestions } from './answer-pages'

export default function install() {
  answerConnectionQuestions()
}

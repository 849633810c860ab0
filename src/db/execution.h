#pragma once
// One run of a statement, for `DatabaseWorker` alone.

#include "db/interruption.h"
#include "db/pilote.h"

/// One run of a statement. Left by an error, the statement is dropped with whatever it had open.
class Execution {
public:
    Execution(Pilote& pilote, std::string_view sql)
        : pilote_(pilote),
          sql_(sql),
          instruction_(pilote.prendre(sql)),
          interruption_(Interruption::du_fil(), [&pilote] { pilote.interrompre(); }) {
        if (Interruption::du_fil().stop_requested()) throw ErreurBase(ErreurBase::AUTRE, "Lecture interrompue");
        ++pilote_.en_cours;
    }
    ~Execution() { --pilote_.en_cours; }
    Execution(const Execution&) = delete;
    Execution& operator=(const Execution&) = delete;
    Instruction* operator->() { return instruction_.get(); }
    void finir() {
        instruction_->finir();
        pilote_.rendre(sql_, std::move(instruction_));
    }

private:
    Pilote& pilote_;
    std::string_view sql_;
    std::unique_ptr<Instruction> instruction_;
    const std::stop_callback<std::function<void()>> interruption_;
};

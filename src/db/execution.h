#pragma once
// One run of a statement, for `DatabaseWorker` alone.

#include "db/interruption.h"
#include "db/pilote.h"

/// One run of a statement. Left by an error, the statement is dropped with whatever it had open.
class Execution {
    template <typename Appel>
    auto attendre(Appel&& appel) const {
        return attente_serveur::pendant(pilote_.a_distance, appel);
    }

public:
    Execution(Pilote& pilote, std::string_view sql)
        : pilote_(pilote),
          sql_(sql),
          instruction_(attendre([&] { return pilote.prendre(sql); })),
          interruption_(Interruption::du_fil(), [&pilote] { pilote.interrompre(); }) {
        if (Interruption::du_fil().stop_requested()) throw ErreurBase(ErreurBase::AUTRE, "Lecture interrompue");
        ++pilote_.en_cours;
    }
    ~Execution() { --pilote_.en_cours; }
    Execution(const Execution&) = delete;
    Execution& operator=(const Execution&) = delete;
    const Instruction* operator->() const { return instruction_.get(); }
    void executer(const Params& params) {
        attendre([&] { instruction_->executer(params); });
    }
    /// Rows come many at a time, the first ones with their question or with the first of them.
    bool lire(std::vector<Value>& valeurs) {
        return std::exchange(entamee_, true) ? instruction_->lire(valeurs)
                                             : attendre([&] { return instruction_->lire(valeurs); });
    }
    std::int64_t modifiees() { return instruction_->modifiees(); }
    /// Ends this run, for another with other values.
    void fermer() {
        attendre([&] { instruction_->finir(); });
    }
    void finir() {
        fermer();
        pilote_.rendre(sql_, std::move(instruction_));
    }

private:
    Pilote& pilote_;
    bool entamee_ = false;  // its reading
    std::string_view sql_;
    std::unique_ptr<Instruction> instruction_;
    const std::stop_callback<std::function<void()>> interruption_;
};
